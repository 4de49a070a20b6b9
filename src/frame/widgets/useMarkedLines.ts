import { ref, shallowRef, watch, type Ref } from 'vue'
import { countLost, type MarkedLines } from './lineWindow'

/**
 * Where text is marked in a long list, whose rows have to stay: one that leaves the page takes its part of the marking
 * along. Rows of text bear the number of their line as `data-line`. A line keeps it, and with it its row, when a console drops
 * the oldest ones.
 */
export function useMarkedLines<Line>(box: Readonly<Ref<HTMLElement | null>>, lines: () => readonly Line[]) {
  /** The number of the first line that the list still has. */
  const firstNumber = ref(0)
  const marked = shallowRef<MarkedLines>()

  /** To be called before the list is drawn anew. A place that was clicked counts: Shift and a click mark from there. */
  function noteMarked() {
    const selection = getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined
    const isHere = [range?.startContainer, range?.endContainer].some(end => end && box.value?.contains(end))
    const numbers = isHere
      ? [...box.value!.querySelectorAll<HTMLElement>(':scope > [data-line]')]
          .filter(row => range!.intersectsNode(row))
          .map(row => Number(row.dataset.line))
      : []
    marked.value = numbers.length
      ? { first: numbers[0]! - firstNumber.value, last: numbers.at(-1)! - firstNumber.value }
      : undefined
  }

  watch(lines, (now, before) => {
    noteMarked()
    if (!marked.value) return
    const lost = countLost(before, now)
    firstNumber.value += lost
    marked.value = { first: marked.value.first - lost, last: marked.value.last - lost }
  })

  const rowAt = ({ clientX, clientY }: MouseEvent) =>
    document.elementFromPoint(clientX, clientY)?.closest('[data-line]')
  let press: PointerEvent
  let pressedRow: ReturnType<typeof rowAt>

  /** To be called when the button goes down in a list of text. */
  function beginMarking(event: PointerEvent) {
    press = event
    pressedRow = rowAt(event)
    addEventListener('pointermove', keepMarking)
  }

  /**
   * As long as nothing is marked, the browser begins at the place of the press, and loses that beginning if new lines
   * have moved another one there. From a letter that is marked it goes on.
   */
  function keepMarking({ buttons }: PointerEvent) {
    const selection = getSelection()
    if (buttons !== 1) removeEventListener('pointermove', keepMarking)
    else if (selection?.isCollapsed && rowAt(press) !== pressedRow)
      selection.modify('extend', 'forward', 'character')
  }

  return { firstNumber, marked, noteMarked, beginMarking }
}
