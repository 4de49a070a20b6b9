import { computed, ref, watch, type Ref } from 'vue'
import { lineWindow, type LineWindow } from './lineWindow'

export interface ListMoves {
  scrollToTop: () => void
  scrollToBottom: () => void
  /** Whether the view ends within a line (or `slack` pixels) of the bottom, so that new lines may move it. */
  shouldAutoScroll: (slack?: number) => boolean
}

/** The core of every long list: rows only for the lines in view, two blocks for the rest. */
export function useLineWindow(box: Readonly<Ref<HTMLElement | null>>, size: () => LineWindow) {
  const startIndex = ref(0)
  const view = computed(() => lineWindow(startIndex.value, size()))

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

  // A list that lost lines may have moved without a scroll event.
  watch(
    () => size().count,
    (count, before) => count < before && onScroll(),
    { flush: 'post' },
  )

  return { view, onScroll, scrollToTop, scrollToBottom, scrollToLine, shouldAutoScroll }
}
