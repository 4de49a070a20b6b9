export interface LineWindow {
  count: number
  lineHeight: number
  linesPerScreen: number
}

/** The first and the last line of a marked text. */
export interface MarkedLines {
  first: number
  last: number
}

/** So many lines have rows because of a marked text, beside those in view. */
const MOST_MARKED = 2_000

/**
 * Which lines of a long list have rows, and the space in pixels that stands for the others. Without a gap to those in
 * view, `marked` ones have some too.
 */
export function lineWindow(
  start: number,
  { count, lineHeight, linesPerScreen }: LineWindow,
  marked?: MarkedLines,
) {
  // A short list scrolls a little too, so only a list that shrank below the window holds it back.
  const limit = count > linesPerScreen ? count - linesPerScreen : count
  let first = Math.max(0, Math.min(start, limit))
  let end = Math.min(first + linesPerScreen, count)
  if (marked) {
    const [highest, lowest] = [Math.max(0, first - MOST_MARKED), Math.min(count, end + MOST_MARKED)]
    if (marked.last >= highest) first = Math.min(first, Math.max(highest, marked.first))
    if (marked.first < lowest) end = Math.max(end, Math.min(lowest, marked.last + 1))
  }
  return { first, end, above: first * lineHeight, below: (count - end) * lineHeight }
}

/** How many lines a console has lost at its top; its last one may have grown meanwhile. */
export function countLost<Line>(before: readonly Line[], now: readonly Line[]): number {
  const last = Math.max(0, before.length - 1)
  function goesOnFrom(lost: number) {
    for (let at = lost; at < last; at++) if (before[at] !== now[at - lost]) return false
    return true
  }

  let lost = 0
  while (!goesOnFrom(lost)) lost++
  return lost
}
