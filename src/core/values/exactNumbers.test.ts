/*
 * Checks that long integers pass through reading, writing and copying unrounded, and that broken,
 * oversized or circular input throws.
 */
import { expect, it } from 'vitest'
import { parseExactJson, plainCopy, writeExactJson } from './exactNumbers'

// Writing puts no blank after a colon, so `replace` takes out the one in the second text.
it.each([
  '{"mask":9223372036854775809,"wrapped":18446744073709551615,"lowest":-9223372036854775808}',
  '[76561198000000001,[9007199254740993],{"a": 9007199254740993}]'.replace(' ', ''),
  '{"text":"id, 76561198000000001 \\"9007199254740993\\" \\\\","share":0.12345678901234568,"time":1700000000000000}',
  '{"small":1,"text":"76561198000000001"}',
])('%s survives reading and writing digit for digit', text => {
  expect(writeExactJson(parseExactJson(text))).toBe(text)
})

// 1700000000000000 has 16 digits and gets looked at, but lies below 2^53 and stays a number;
// 9007199254740993 is 2^53 + 1.
it('only integers that a number would round become bigints', () => {
  const text =
    '{ "mask" : 9007199254740993, "micros": 1700000000000000, "share": -0.1234567890123456, "big": 1e300 }'
  expect(parseExactJson(text)).toEqual({
    mask: 9007199254740993n,
    micros: 1_700_000_000_000_000,
    share: -0.1234567890123456,
    big: 1e300,
  })
})

// The bigint makes the plain `JSON.stringify` throw, so this copy takes the way through marked
// integers.
it('a copy keeps bigints and drops what JSON drops', () => {
  expect(plainCopy({ mask: 2n ** 63n, none: undefined })).toEqual({ mask: 2n ** 63n })
})

// The long list has 2,500,001 opening braces, 2,500,000 commas and one bracket: 5,000,002 signs,
// two above the limit.
it('what is not JSON stays an error', () => {
  expect(() => parseExactJson('[9007199254740993')).toThrow(SyntaxError)
  // It would take half a minute if each quote were followed to the end.
  expect(() => parseExactJson(`[9007199254740993,${'"\\'.repeat(100_000)}`)).toThrow(SyntaxError)
  // Valid, but some messages of 200 kB unpack to more of this than the memory holds.
  expect(() => parseExactJson(`[${'{},'.repeat(2_500_000)}{}]`)).toThrow(SyntaxError)
  // Longer than the limit, so its signs are counted, but it has no bracket or comma and passes.
  const file = 'A'.repeat(10_000_000)
  expect(parseExactJson(`"${file}"`)).toBe(file)
  // The bigint fails the first attempt and the circle the second, whose error reaches the caller.
  const circle: Record<string, unknown> = { mask: 1n }
  circle.self = circle
  expect(() => writeExactJson(circle)).toThrow(TypeError)
})
