import { onScopeDispose } from 'vue'
import { createWheelSteps, pointInPicture, type Point } from './stage'
import type { PointerInput } from './useLiveStream'

/** Takes what the operator does with the pointer on a picture of a game's window to the game. */
export function usePointer(send: (input: PointerInput) => void) {
  const wheelStep = createWheelSteps()
  let pressed: { stage: Element; point: Point } | undefined
  let watch: AbortController | undefined

  function press(event: PointerEvent) {
    const stage = event.currentTarget as Element
    if (event.button !== 0 || (event.target as Element).closest('button')) return
    const point = pointOn(stage, event)
    if (!point) return

    event.preventDefault() // else the browser drags the picture or marks text
    release()
    pressed = { stage, point }
    send({ t: 'mouse', a: 'down', b: 1, ...point })
    // The button may come up anywhere on the page.
    watch = new AbortController()
    addEventListener('pointerup', release, { signal: watch.signal })
    addEventListener('pointercancel', release, { signal: watch.signal })
  }

  /** Away from the picture the button comes up where it went down. */
  function release(event?: PointerEvent) {
    watch?.abort()
    if (!pressed) return
    const { stage, point } = pressed
    pressed = undefined
    send({ t: 'mouse', a: 'up', b: 1, ...((event && pointOn(stage, event)) ?? point) })
  }

  function turnWheel(event: WheelEvent) {
    const point = pointOn(event.currentTarget as Element, event)
    const step = point && event.deltaY !== 0 ? wheelStep(event) : undefined
    if (point && step) send({ t: 'wheel', d: step, ...point })
  }

  onScopeDispose(() => watch?.abort())

  return { press, release, turnWheel }
}

function pointOn(stage: Element, { clientX: x, clientY: y }: MouseEvent): Point | undefined {
  const picture = stage.querySelector('img')
  if (!picture) return undefined
  const natural = { width: picture.naturalWidth, height: picture.naturalHeight }
  return pointInPicture({ x, y }, picture.getBoundingClientRect(), natural)
}
