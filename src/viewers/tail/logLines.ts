/** The lines of a log whose text was `before`. It has many megabytes: only what is new at its end is cut into lines. */
export function growLines(lines: readonly string[], before: string, text: string): readonly string[] {
  const grows = text.startsWith(before)
  const complete = before.endsWith('\n') ? lines : lines.slice(0, -1)
  const added = text.slice(grows ? before.lastIndexOf('\n') + 1 : 0).split('\n')
  if (added.at(-1) === '') added.pop()
  return grows ? [...complete, ...added] : added
}
