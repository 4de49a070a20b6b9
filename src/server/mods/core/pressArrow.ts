import { nextTick } from 'vue'
import type { ServerModEntry } from '@/core/protocol/servers'
import { isFirstClick } from '@/frame/widgets/isFirstClick'

let pressed: ServerModEntry | undefined

/**
 * A press on an arrow of a list in load order. The step takes the line from under the pointer, and the focus from its
 * button: the second click of a double one moves the same mod on, and the focus comes back.
 */
export async function pressArrow(
  event: MouseEvent,
  mod: ServerModEntry,
  move: (mod: ServerModEntry) => Promise<unknown>,
) {
  if (isFirstClick(event)) pressed = mod
  const focused = document.activeElement
  await move(pressed ?? mod)
  await nextTick()
  const isLost = document.activeElement === document.body
  if (isLost && focused instanceof HTMLElement) focused.focus({ preventScroll: true })
}
