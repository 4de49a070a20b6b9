/*
 * Checks cleaning and ending together: "ops." passes through unchanged, yet ends badly because of
 * its dot.
 */
import { expect, it } from 'vitest'
import { cleanAccountName, endsWell } from './accountName'

it.each([
  ['night shift!', 'night-shift', true, true],
  ['ab/c', 'abc', true, true],
  ['ops.', 'ops.', false, false],
  ['Jürgen_2', 'Jrgen_2', true, true],
])('"%s" becomes "%s"', (typed, name, hasChanged, isGood) => {
  expect(cleanAccountName(typed)).toEqual({ name, hasChanged })
  expect(endsWell(name)).toBe(isGood)
})
