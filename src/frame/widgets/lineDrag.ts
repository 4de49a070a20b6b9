/** A pointer that moves less drags nothing: it has slipped during a press. */
export const LEAST_PX = 12
/** A press takes less: what lasts longer was a drag that came back to where it began. */
const PRESS_MS = 500

/** What answers a press itself, and is no handle of the line that it stands in. */
const CONTROLS = 'button, a.btn, a[target], input, select, textarea, label'

/** Of the drag under way: the list, and where in it that began. */
let list: Element
let from: ReturnType<typeof placeIn>

/** Seen from the list, which may scroll under a pointer at its edge. */
function placeIn(list: Element, { clientX, clientY }: MouseEvent) {
  const { left, top } = list.getBoundingClientRect()
  return { x: clientX - left, y: clientY - top }
}

/** Whether nothing has been dragged, but only pressed by an unsteady hand. */
export function isSlip(event: MouseEvent) {
  const { x, y } = placeIn(list, event)
  return Math.hypot(x - from.x, y - from.y) < LEAST_PX
}

/**
 * Begins to drag a line, card or widget, unless it was taken by a control: then there is no drag, and the press counts.
 * `text` is what other programs get.
 */
export function beginDrag(event: DragEvent, text = ''): boolean {
  const line = event.target as HTMLElement // whatever in it was pressed
  const pressed = document.elementFromPoint(event.clientX, event.clientY)
  if (pressed?.closest(CONTROLS)) {
    event.preventDefault()
    return false
  }
  list = line.parentElement!
  from = placeIn(list, event)
  event.dataTransfer!.effectAllowed = 'move'
  event.dataTransfer!.setData('text/plain', text)

  /** After a slip, the click that the browser has kept back: a link or a file opens all the same. */
  function press(end: DragEvent) {
    if (!isSlip(end) || end.timeStamp - event.timeStamp > PRESS_MS) return
    pressed?.dispatchEvent(new MouseEvent('click', event)) // with the keys that are held down
    line.addEventListener('click', takeSecondClick, { capture: true, once: true })

    /** After a slip, the browser takes the second click for another first one, which would close what has opened. */
    function takeSecondClick(next: MouseEvent) {
      const target = next.target as Element
      if (!isSlip(next) || next.timeStamp - end.timeStamp > PRESS_MS || target.closest(CONTROLS)) return
      next.preventDefault()
      next.stopPropagation()
      target.dispatchEvent(new MouseEvent('dblclick', next))
    }
  }
  line.addEventListener('dragend', press, { once: true })
  return true
}
