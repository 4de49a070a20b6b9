/*
 * Checks that day ranges follow local midnights, both in filtering entries and across a change of
 * the clock.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { boundsOf, lastTwoDays, withinDays } from './dayRange'

it('takes whole days of the local clock, newest first', () => {
  const at = (id: number, ...time: [number, number, number, number, number, number]) => ({
    id,
    date: new Date(...time).getTime() / 1000,
  })
  // Entries 1 and 4 miss the range by one second; 2 and 5 share a second, so the stable sort
  // leaves them as they came.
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

// In October 49 hours lie between the first midnight and the one after the last day, and 49 / 24
// rounds up to 3. In March it is 47 hours, so 2.
it.each([
  ['2026-10-25T23:30:00+01:00', '2026-10-23T22:00:00.000Z', 3], // that day has 25 hours
  ['2026-03-29T23:30:00+02:00', '2026-03-27T23:00:00.000Z', 2],
])('the last two days at %s begin at %s, %d times 24 hours reach to their end', (now, start, days) => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  onTestFinished(() => void vi.unstubAllEnvs())
  const bounds = boundsOf(lastTwoDays(new Date(now)))
  expect([new Date(bounds.start * 1000).toISOString(), bounds.days]).toEqual([start, days])
})
