/*
 * Checks how points, commas and blanks are told apart as decimal signs or thousands.
 */
import { expect, it } from 'vitest'
import { firstNumber, withoutGroups } from './typedNumbers'

// Groups start with one to three digits, the first not 0, so 0.250 and 1234.500 keep their points.
it.each([
  ['4.500', '4500'],
  ['1.234.567', '1234567'],
  ['4.5', '4.5'],
  ['0.250', '0.250'],
  ['1234.500', '1234.500'],
])('the whole number %s is %s', (text, number) => {
  expect(withoutGroups(text)).toBe(number)
})

// A lone comma is a decimal sign unless the field is whole: "1,000" gives 1.000 or 1000. In
// "1.234,5" the point before it makes it one in both.
it.each([
  ['60; // Standard 40', '60', '60'],
  ['0,25', '0.25', '025'],
  ['seed = -1.5e3', '-1.5e3', '-1.5e3'],
  ['1,000', '1.000', '1000'],
  ['4.500', '4.500', '4500'],
  ['1.234.567', '1234567', '1234567'],
  ['1.234,5', '1234.5', '1234.5'],
  ['1,234.5', '1234.5', '1234.5'],
  ['1,234,567', '1234567', '1234567'],
  ["14'400.5 m", '14400.5', '14400.5'],
  ['1\u202f234\u202f567', '1234567', '1234567'],
  ['60 100', '60', '60'],
  ['none', '', ''],
])('of the pasted text "%s" a field takes %s, one for whole numbers %s', (text, decimal, whole) => {
  expect([firstNumber(text, false), firstNumber(text, true)]).toEqual([decimal, whole])
})
