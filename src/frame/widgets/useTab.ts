import { computed, ref, watch } from 'vue'
import { mayLeave } from '@/core/editing/leaveGuard'

/**
 * The tab that is shown, as the model of `Tabs`. One that is no longer offered gives way to the first. Opening another
 * one asks before edits are lost.
 */
export function useTab<Name extends string>(names: () => readonly Name[], start?: Name) {
  const chosen = ref<Name | undefined>(start)
  const shown = computed(() => names().find(name => name === chosen.value))

  watch(
    names,
    ([first]) => {
      if (first !== undefined && shown.value === undefined) chosen.value = first
    },
    { immediate: true },
  )

  async function open(name?: Name) {
    if (name !== chosen.value && (await mayLeave())) chosen.value = name
  }

  return computed({ get: () => shown.value, set: name => void open(name) })
}
