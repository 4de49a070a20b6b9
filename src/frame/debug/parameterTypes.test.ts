/*
 * Checks how typed values become what is sent, above all that long ids lose no digits.
 */
import { expect, it } from 'vitest'
import { newItem, valueOf } from './parameterTypes'

it.each([
  ['int', 12.7, 12],
  ['int', 0, 0],
  ['int', '', undefined],
  ['int', undefined, undefined],
  ['int', 76561198000000001n, 76561198000000001n],
  ['bool', true, true],
  ['bool', false, false],
  ['string', '12.7', '12.7'],
])('a new item of a list[%s] made of %s is %s', (type, pending, item) => {
  expect(newItem(type, pending)).toBe(item)
})

// 76561198000000001 is beyond 2^53, where a plain number would round it, so a bigint is expected.
it.each([
  ['number', '12.5', 12.5],
  ['number', '', ''],
  ['number', '76561198000000001', 76561198000000001n],
  ['text', '007', '007'],
] as const)('a %s field with "%s" sends %s', (kind, value, sent) => {
  expect(valueOf(kind, { value, checked: false })).toBe(sent)
})
