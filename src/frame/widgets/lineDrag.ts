/** Less is a press whose pointer slipped. */
const LEAST_PX = 12

/** What answers a press itself, and is no handle of the line that it stands in. */
const CONTROLS = 'button, a.btn, a[target], input, select, textarea, label'

/** The list of the drag under way, and where in it that began. */
let list: Element
let from: ReturnType<typeof placeIn>

/** Seen from the list, which may scroll under a pointer at its edge. */
function placeIn(list: Element, { clientX, clientY }: DragEvent) {
  const { left, top } = list.getBoundingClientRect()
  return { x: clientX - left, y: clientY - top }
}

/**
 * Begins to drag a line, card or widget, unless it was taken by a control: then there is no drag, and the press counts.
 * `text` is what other programs get.
 */
export function beginDrag(event: DragEvent, text = ''): boolean {
  // The event itself tells only what is dragged, not what was pressed.
  if (document.elementFromPoint(event.clientX, event.clientY)?.closest(CONTROLS)) {
    event.preventDefault()
    return false
  }
  list = (event.target as Element).parentElement!
  from = placeIn(list, event)
  event.dataTransfer!.effectAllowed = 'move'
  event.dataTransfer!.setData('text/plain', text)
  return true
}

/** Whether something was dragged, and not only pressed by an unsteady hand. */
export function isDropMeant(event: DragEvent) {
  const { x, y } = placeIn(list, event)
  return Math.hypot(x - from.x, y - from.y) >= LEAST_PX
}
