import { expect, it } from 'vitest'
import { boundsOf, withinDays } from './dayRange'

it('takes whole days of the local clock, newest first', () => {
  const at = (id: number, ...time: [number, number, number, number, number, number]) => ({
    id,
    date: new Date(...time).getTime() / 1000,
  })
  const entries = [
    at(1, 2026, 4, 1, 23, 59, 59),
    at(2, 2026, 4, 2, 0, 0, 0),
    at(3, 2026, 4, 3, 23, 59, 59),
    at(4, 2026, 4, 4, 0, 0, 0),
    at(5, 2026, 4, 2, 0, 0, 0),
  ]
  const range = [new Date(2026, 4, 2, 15), new Date(2026, 4, 3, 8)] as const
  expect(withinDays(entries, range).map(({ id }) => id)).toEqual([3, 2, 5])
  expect(boundsOf(range).days).toBe(2)
})
