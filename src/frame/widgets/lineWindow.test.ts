import { expect, it } from 'vitest'
import { lineWindow } from './lineWindow'

it.each([
  // count, wanted start, first, end, above, below
  [0, 0, 0, 0, 0, 0],
  [100, 50, 50, 75, 800, 400],
  [100, 82, 75, 100, 1200, 0],
  [20, 2, 2, 20, 32, 0],
  [30, 0, 0, 25, 0, 80],
  [0, 975, 0, 0, 0, 0], // emptied while it was scrolled to the end
  [10, -1, 0, 10, 0, 0],
])('of %i lines, asked for line %i, draws %i up to %i', (count, start, first, end, above, below) => {
  expect(lineWindow(start, { count, lineHeight: 16, linesPerScreen: 25 })).toEqual({
    first,
    end,
    above,
    below,
  })
})
