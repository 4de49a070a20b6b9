import { readonly, ref } from 'vue'

const isDark = ref(true)

if (typeof document !== 'undefined') {
  const root = document.documentElement
  const read = () => (isDark.value = root.classList.contains('dark'))
  read()
  new MutationObserver(read).observe(root, { attributeFilter: ['class'] })
}

/** Whether the page shows its dark colours: the class `dark` on the document says so. */
export const isDarkMode = readonly(isDark)
