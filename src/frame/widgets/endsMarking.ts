import { LEAST_PX } from './lineDrag'

/** Where the button went down last. */
let pressed = { clientX: 0, clientY: 0 }
addEventListener('pointerdown', event => (pressed = event), { capture: true })

/**
 * For a line that opens by a press anywhere in it: whoever marks its text lets go there as well, and wants it marked. A
 * button in it means its press, whatever is marked. A double click and a pointer that slips open the line, though they mark
 * a word or a letter.
 */
export function endsMarking({ target, currentTarget, detail, clientX, clientY }: MouseEvent) {
  const marked = getSelection()
  const isDrawn = Math.hypot(clientX - pressed.clientX, clientY - pressed.clientY) >= LEAST_PX
  const isOnText = detail === 1 && isDrawn && !(target as Element).closest('button')
  return isOnText && marked?.type === 'Range' && marked.containsNode(currentTarget as Node, true)
}
