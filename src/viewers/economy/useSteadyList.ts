import { computed, ref, shallowRef, watch, type Ref, type WatchSource } from 'vue'
import type { Entry } from './economyFile'

/**
 * The entries that `arrange` finds and sorts, for a list that is edited in place. While the focus is in `box`, a changed
 * value moves no entry, so that what is typed next reaches the one that stands there. The list is made anew once the
 * focus leaves it, when `controls` change, and when entries come or go. The box needs `v-on="focusEvents"`.
 */
export function useSteadyList<Item>(
  box: Readonly<Ref<HTMLElement | null>>,
  entries: Readonly<Ref<readonly Entry<Item>[]>>,
  arrange: () => readonly Entry<Item>[],
  controls: WatchSource,
) {
  const order = shallowRef<readonly number[]>([])
  const byId = computed(() => new Map(entries.value.map(entry => [entry.id, entry])))
  const found = computed(() => order.value.flatMap(id => byId.value.get(id) ?? []))

  const renew = () => (order.value = arrange().map(({ id }) => id))
  /** On the way from one field to the next nothing has the focus, and the change of the first is told just then. */
  const holdsFocus = ref(false)

  watch(controls, renew, { deep: true })
  watch(
    entries,
    (list, before) => {
      const isSame = list.length === before?.length && list.every(({ id }, at) => id === before[at]!.id)
      if (!isSame || !holdsFocus.value) renew()
    },
    { immediate: true },
  )

  const focusEvents = {
    focusin: () => void (holdsFocus.value = true),
    focusout({ relatedTarget }: FocusEvent) {
      // A window that is left for another one keeps its focus.
      const stays = [relatedTarget, document.activeElement].some(next => box.value?.contains(next as Node))
      if (stays) return
      holdsFocus.value = false
      renew()
    },
  }

  return { found, holdsFocus, focusEvents }
}
