/*
 * Checks how typed and stored configuration values are escaped, read as numbers or switches, and
 * judged against a rule.
 */
import { expect, it } from 'vitest'
import { escapeConfigNewlines, findFaults, isOn, readNumber } from './configValues'

it('escapes the line breaks of texts, but not of those in lists', () => {
  // The `\r` stays as it is, and so do null and the bigint.
  const document = { motd: 'a\nb\r\n', game: { name: 'x\ny', mods: ['a\nb'] }, none: null, count: 2n ** 60n }
  const escaped = {
    motd: 'a\\nb\r\\n',
    game: { name: 'x\\ny', mods: ['a\nb'] },
    none: null,
    count: 2n ** 60n,
  }
  expect(escapeConfigNewlines(document)).toEqual(escaped)
})

// Digits beyond the safe integers become a bigint, so the final 1 survives; 1e999 would be
// Infinity and stays a text.
it.each([
  ['', ''],
  ['12abc', 12],
  ['1e3', 1000],
  ['2.50', 2.5],
  ['abc', 'abc'],
  ['1e999', '1e999'],
  ['76561198000000001', 76561198000000001n],
])('"%s" in a number field is stored as %s', (text, value) => {
  expect(readNumber(text)).toBe(value)
})

it.each([
  [true, true],
  [2, true],
  ['yes', true],
  ['False', false],
  ['0', false],
  [0, false],
  [null, false],
])('%s in a switch is %s', (value, on) => {
  expect(isOn(value)).toBe(on)
})

// An empty text counts as missing and passes, but null is read as the text "null" and is no
// number.
it.each([
  ['200', ['Must be at most 127']],
  ['abc', ['Must be a valid number']],
  [null, ['Must be a valid number']],
  [0, ['Must be at least 1']],
  ['12 players', []],
  ['', []],
])('%s of 1 to 127 players: %j', (value, faults) => {
  expect(findFaults(value, { type: 'number', min: 1, max: 127, required: false })).toEqual(faults)
})

// For a required value null counts as missing too.
it('a required value must be there', () => {
  const rule = { type: 'text', required: true } as const
  expect(findFaults(null, rule)).toEqual(['This parameter is required'])
  expect(findFaults('x', rule)).toEqual([])
})
