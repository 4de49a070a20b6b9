import { shallowRef } from 'vue'

/** The last lines of a console. However many come at once, and however many there are, they are drawn once a frame. */
export function useConsoleBuffer<Line>(kept: number) {
  const lines = shallowRef<readonly Line[]>([])
  let waiting: Line[] = []
  let isDue = false

  function add(more: readonly Line[]) {
    for (const line of more) waiting.push(line)
    // A hidden window has no frames.
    if (waiting.length > 2 * kept) waiting = waiting.slice(-kept)
    if (isDue) return
    isDue = true
    requestAnimationFrame(draw)
  }

  function draw() {
    isDue = false
    if (waiting.length === 0) return
    const room = Math.max(0, kept - waiting.length)
    lines.value = [...(room > 0 ? lines.value.slice(-room) : []), ...waiting.slice(-kept)]
    waiting = []
  }

  function clear() {
    waiting = []
    lines.value = []
  }

  return { lines, add, clear }
}
