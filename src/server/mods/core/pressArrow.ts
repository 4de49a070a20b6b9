import { nextTick } from 'vue'
import type { ServerModEntry } from '@/core/protocol/servers'
import { isFirstClick } from '@/frame/widgets/isFirstClick'
import { LEAST_PX } from '@/frame/widgets/lineDrag'

const QUICK_MS = 500

let pressed: ServerModEntry | undefined
let lastPress: MouseEvent | undefined

/** The browser counts quick clicks 1, 2, 3, 1, 2, 3. */
const followsLast = ({ detail, timeStamp, clientX, clientY }: MouseEvent) =>
  detail > 0 && // else it was a key
  !!lastPress &&
  timeStamp - lastPress.timeStamp < QUICK_MS &&
  Math.hypot(clientX - lastPress.clientX, clientY - lastPress.clientY) < LEAST_PX

/**
 * A press on an arrow of a list in load order. The step takes the line from under the pointer, and the focus from its
 * button: quick presses move the same mod on, and the focus comes back.
 */
export async function pressArrow(
  event: MouseEvent,
  mod: ServerModEntry,
  move: (mod: ServerModEntry) => Promise<unknown>,
) {
  if (isFirstClick(event) && !followsLast(event)) pressed = mod
  lastPress = event
  const focused = document.activeElement
  await move(pressed ?? mod)
  await nextTick()
  const isLost = document.activeElement === document.body
  if (isLost && focused instanceof HTMLElement) focused.focus({ preventScroll: true })
}
