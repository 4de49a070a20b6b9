/*
 * Checks the unit and the rounding of byte counts from zero up to 64 bits.
 */
import { expect, it } from 'vitest'
import { formatBytes } from './bytes'

// 1,048,575 / 1024 is 1023.999: the unit is chosen before rounding, so two decimals give "1024
// KB".
it.each([
  [0, undefined, '0 Bytes'],
  [1023, undefined, '1023 Bytes'],
  [1024, undefined, '1 KB'],
  [1536, undefined, '1.5 KB'],
  [1536, 0, '2 KB'],
  [1536, -3, '2 KB'],
  [1_048_575, undefined, '1024 KB'],
  [1_073_741_824, undefined, '1 GB'],
  [18_446_744_073_709_551_615n, undefined, '16 EB'],
  [undefined as unknown as number, undefined, '0 Bytes'],
])('%s bytes with %s decimals read %s', (bytes, decimals, text) => {
  expect(formatBytes(bytes, decimals)).toBe(text)
})
