/*
 * Checks how the details of an event become text and how its level gets a colour class.
 */
import { expect, it } from 'vitest'
import { formatDetails, levelBadgeClass } from './eventDetails'

// 76561198000000001 is above 2^53, so an ordinary number would lose its last digit.
it.each([
  [undefined, '{}'],
  ['', '{}'],
  [{ id: 76561198000000001n }, '{\n  "id": 76561198000000001\n}'],
  ['{"id":76561198000000001}', '{\n  "id": 76561198000000001\n}'],
  ['the disk is full', 'the disk is full'],
])('details %s read %s', (details, text) => {
  expect(formatDetails(details)).toBe(text)
})

it('colours levels in either case', () => {
  expect([levelBadgeClass('warning'), levelBadgeClass('TRACE')]).toEqual(['tone-warn', ''])
})
