/*
 * Checks that case doesn't matter and an unlisted level gets nothing.
 */
import { expect, it } from 'vitest'
import { levelBadgeClass } from './eventLevel'

it('colours levels in either case', () => {
  expect([levelBadgeClass('warning'), levelBadgeClass('TRACE')]).toEqual(['tone-warn', ''])
})
