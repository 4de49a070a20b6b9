import { expect, it } from 'vitest'
import { formatWorkshopTime, hasWorkshopMeta } from './workshopMeta'

it.each([
  [{ v: 0 }, true],
  [{ v: ' ', updated: '2024-05-01T07:05:00Z' }, true],
  [{ v: ' ' }, false],
  [null, false],
  ['1.2', false],
])('an entry %o has something to show: %s', (entry, has) => {
  expect(hasWorkshopMeta(entry)).toBe(has)
})

it('writes a time as the operator reads it', () => {
  const local = new Date(2024, 4, 1, 9, 5)
  expect(formatWorkshopTime(local.toISOString())).toBe('May 1, 2024 09:05')
  expect(formatWorkshopTime('soon')).toBe('')
  expect(formatWorkshopTime(undefined)).toBe('')
})
