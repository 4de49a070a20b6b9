import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'
import { lineWindow, type LineWindow, type MarkedLines } from './lineWindow'

export interface ListMoves {
  scrollToTop: () => void
  scrollToBottom: () => void
  /** Whether the view ends within a line (or `slack` pixels) of the bottom, so that new lines may move it. */
  shouldAutoScroll: (slack?: number) => boolean
}

type LineCount = Omit<LineWindow, 'linesPerScreen'> & {
  /** Without it, as many as fit into the box. */
  linesPerScreen?: number
  marked?: MarkedLines
}

/** The core of every long list: rows only for the lines in view, two blocks for the rest. */
export function useLineWindow(box: Readonly<Ref<HTMLElement | null>>, lines: () => LineCount) {
  const startIndex = ref(0)
  const boxHeight = ref(0)
  const size = (): LineWindow => {
    const { count, lineHeight, linesPerScreen = Math.ceil(boxHeight.value / lineHeight) + 1 } = lines()
    return { count, lineHeight, linesPerScreen }
  }
  const view = computed(() => lineWindow(startIndex.value, size(), lines().marked))

  function onScroll() {
    if (box.value) startIndex.value = Math.floor(box.value.scrollTop / size().lineHeight)
  }

  function scrollToTop() {
    if (!box.value) return
    box.value.scrollTop = 0
    startIndex.value = 0
  }

  function scrollToBottom() {
    if (!box.value) return
    box.value.scrollTop = box.value.scrollHeight
    startIndex.value = Math.max(size().count - size().linesPerScreen, 0)
  }

  /** Scrolls no further than it takes to see the line. */
  function scrollToLine(index: number) {
    if (!box.value) return
    const { scrollTop, clientHeight } = box.value
    const top = index * size().lineHeight
    const lowest = top + size().lineHeight - clientHeight
    box.value.scrollTop = Math.max(Math.min(scrollTop, top), lowest)
  }

  function shouldAutoScroll(slack = size().lineHeight) {
    if (!box.value) return true
    const { scrollTop, clientHeight, scrollHeight } = box.value
    return scrollTop + clientHeight >= scrollHeight - slack
  }

  const sizes = new ResizeObserver(() => (boxHeight.value = box.value?.clientHeight ?? 0))
  watch(box, element => element && sizes.observe(element), { flush: 'post', immediate: true })
  onScopeDispose(() => sizes.disconnect())

  // A list that lost lines, or that got its size only after it was filled, may have moved without a scroll event.
  watch(
    size,
    (now, before) => {
      if (now.count < before.count || now.linesPerScreen !== before.linesPerScreen) onScroll()
    },
    { flush: 'post' },
  )

  return { view, onScroll, scrollToTop, scrollToBottom, scrollToLine, shouldAutoScroll }
}
