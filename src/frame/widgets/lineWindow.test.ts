import { expect, it } from 'vitest'
import { countLost, lineWindow } from './lineWindow'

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

it.each([
  // start, marked from, to, first, end
  [500, 490, 495, 490, 525],
  [500, 510, 700, 500, 701],
  [500, -3, -1, 500, 525], // dropped by the console
  [5_000, 2_000, 5_010, 3_000, 5_025],
  [5_000, 10, 20, 5_000, 5_025],
  [5_000, 7_100, 7_200, 5_000, 5_025],
])('from line %i on, with %i to %i marked, draws %i up to %i', (start, from, to, first, end) => {
  const size = { count: 10_000, lineHeight: 16, linesPerScreen: 25 }
  expect(lineWindow(start, size, { first: from, last: to })).toMatchObject({ first, end })
})

it.each([
  ['abc', 'abcd', 0],
  ['aabaac', 'baacd', 2],
  ['abc', 'abCd', 0], // the last line has grown
  ['abc', 'xyz', 2],
  ['', 'ab', 0],
])('of %s, followed by %s, %i lines are lost', (before, now, lost) => {
  expect(countLost([...before], [...now])).toBe(lost)
})
