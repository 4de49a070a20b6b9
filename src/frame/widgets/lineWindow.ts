export interface LineWindow {
  count: number
  lineHeight: number
  linesPerScreen: number
}

/** Which lines of a long list have rows, and the space in pixels that stands for the others. */
export function lineWindow(start: number, { count, lineHeight, linesPerScreen }: LineWindow) {
  // A short list scrolls a little too, so only a list that shrank below the window holds it back.
  const limit = count > linesPerScreen ? count - linesPerScreen : count
  const first = Math.max(0, Math.min(start, limit))
  const end = Math.min(first + linesPerScreen, count)
  return { first, end, above: first * lineHeight, below: (count - end) * lineHeight }
}
