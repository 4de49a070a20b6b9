import { computed, ref, watch } from 'vue'
import { areEditsDropped, mayLeave } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { translate } from '@/core/texts/texts'

/**
 * The tab that is shown, as the model of `Tabs`. One that is no longer offered gives way to the first, and a message says
 * when edits went with it. Opening another one asks before edits are lost.
 */
export function useTab<Name extends string>(names: () => readonly Name[], start?: Name) {
  const chosen = ref<Name | undefined>(start)
  const shown = computed(() => names().find(name => name === chosen.value))

  watch(
    names,
    ([first], before) => {
      const isGone = shown.value === undefined
      if (isGone && before?.some(name => name === chosen.value)) void tellOfEdits()
      if (isGone && first !== undefined) chosen.value = first
    },
    { immediate: true },
  )

  async function tellOfEdits() {
    if (await areEditsDropped())
      notify({ type: 'warning', title: translate('errors.edits_gone'), duration: 0 })
  }

  async function open(name?: Name) {
    if (name !== chosen.value && (await mayLeave())) chosen.value = name
  }

  return computed({ get: () => shown.value, set: name => void open(name) })
}
