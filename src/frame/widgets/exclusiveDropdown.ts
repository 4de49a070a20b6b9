import { readonly, ref } from 'vue'

const openId = ref<string | null>(null)

/** The one dropdown that is open anywhere in the page. */
export const openDropdownId = readonly(openId)

export const isExclusiveDropdownOpen = (id: string) => openId.value === id

export function toggleExclusiveDropdown(id: string) {
  openId.value = openId.value === id ? null : id
}

/** Closes the dropdown `id` if it is the open one; without an id, whichever is open. */
export function closeExclusiveDropdown(id?: string) {
  if (id === undefined || openId.value === id) openId.value = null
}

export function newDropdownId() {
  const characters = Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36))
  return `dropdown-${characters.join('')}`
}
