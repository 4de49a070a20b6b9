/*
 * Compares parsed moments in UTC, then checks what gives null.
 */
import { expect, it } from 'vitest'
import { parseIso8601 } from './timestamps'

// 10:00 at +0200 is 08:00 in UTC, and .1239 seconds are cut, not rounded, to 123 ms.
it.each([
  ['2024-05-01T10:00:00Z', '2024-05-01T10:00:00.000Z'],
  ['2024-05-01 10:00:00 +0000 UTC', '2024-05-01T10:00:00.000Z'],
  ['2024-05-01 10:00:00.1239 +0200 UTC', '2024-05-01T08:00:00.123Z'],
  ['2024-05-01T10:00-03:30', '2024-05-01T13:30:00.000Z'],
  ['0001-01-01 00:00:00 +0000 UTC', '0001-01-01T00:00:00.000Z'],
])('%s is %s', (text, moment) => {
  expect(new Date(parseIso8601(text)!).toISOString()).toBe(moment)
})

// A date without a time is refused, and so is a number, whatever it may count.
it.each([undefined, null, 1714557600, '', 'yesterday', '2024-05-01'])('%s is no moment', text => {
  expect(parseIso8601(text)).toBeNull()
})

it('a date full of blanks takes no longer than another text', () => {
  expect(parseIso8601(`2024-05-01${' '.repeat(200_000)}10:00:00 UTC`)).toBe(Date.UTC(2024, 4, 1, 10))
})
