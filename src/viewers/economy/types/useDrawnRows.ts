import { computed, ref, type Ref } from 'vue'
import { useLineWindow } from '@/frame/widgets/useLineWindow'
import type { Entry } from '../economyFile'
import { assignLines } from './typeList'

/** Of every row of the table, in pixels. */
const ROW_PX = 40

/** Which rows of a page are drawn, since each has dozens of controls: those in view of `box`, and on to the focus. */
export function useDrawnRows<Item>(
  box: Readonly<Ref<HTMLElement | null>>,
  shown: Readonly<Ref<readonly Entry<Item>[]>>,
  holdsFocus: Readonly<Ref<boolean>>,
) {
  /** The entry in whose row the focus is or was last. */
  const focused = ref<number>()

  const { view, onScroll } = useLineWindow(box, () => ({ count: shown.value.length, lineHeight: ROW_PX }))
  const range = computed(() => {
    // One row more on both sides, which the Tab key can reach.
    const [first, end] = [Math.max(0, view.value.first - 1), Math.min(shown.value.length, view.value.end + 1)]
    const at = holdsFocus.value ? shown.value.findIndex(({ id }) => id === focused.value) : -1
    return at < 0 ? { first, end } : { first: Math.min(first, at), end: Math.max(end, at + 1) }
  })
  const entries = computed(() => shown.value.slice(range.value.first, range.value.end))
  const lines = computed<{ list: readonly Entry<Item>[]; byEntry: Map<number, number> }>(before => {
    const ids = entries.value.map(({ id }) => id)
    const isAnother = before?.list !== shown.value && !holdsFocus.value
    return { list: shown.value, byEntry: assignLines(ids, before?.byEntry, isAnother) }
  })
  const rows = computed(() =>
    entries.value.map(entry => ({ ...entry, line: lines.value.byEntry.get(entry.id)! })),
  )

  return {
    focused,
    rows,
    /** The space in pixels that stands for the other rows. */
    above: computed(() => range.value.first * ROW_PX),
    below: computed(() => (shown.value.length - range.value.end) * ROW_PX),
    onScroll,
  }
}
