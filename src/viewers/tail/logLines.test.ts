import { expect, it } from 'vitest'
import { growLines } from './logLines'

it('goes on in the middle of a line, and begins anew with another log', () => {
  let lines: readonly string[] = []
  let before = ''
  for (const [text, shown] of [
    ['a\nb', ['a', 'b']],
    ['a\nbc\n', ['a', 'bc']],
    ['a\nbc\n\nd\n', ['a', 'bc', '', 'd']],
    ['e\n', ['e']],
    ['', []],
  ] as const) {
    lines = growLines(lines, before, text)
    before = text
    expect(lines).toEqual(shown)
  }
})
