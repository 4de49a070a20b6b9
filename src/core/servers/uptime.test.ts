/*
 * Pins down how uptimes, start times and average start-ups are worded, and how long an uptime's
 * wording stands, with the present given as an offset in seconds from one fixed start.
 */
import { expect, it } from 'vitest'
import { formatAverageStartup, formatStartTime, formatUptime, uptimeTickMs } from './uptime'

const MINUTE_S = 60
const HOUR_S = 60 * MINUTE_S
/**
 * Months count from 0, so this is March 3, in local time like the texts expected below.
 */
const since = new Date(2026, 2, 3, 7, 5, 9).getTime()
const after = (seconds: number) => since + seconds * 1_000

it.each([
  [-5, '0 seconds', 1],
  [30, '30 seconds', 1],
  [90, '2 minutes', MINUTE_S],
  [59.5 * MINUTE_S, '60 minutes', MINUTE_S],
  [61 * MINUTE_S, '1 hour', HOUR_S],
  [100 * MINUTE_S, '2 hour', HOUR_S],
  [3 * HOUR_S, '3 hours', HOUR_S],
  [29 * HOUR_S, '1 days', HOUR_S],
  [36 * HOUR_S, '2 days', HOUR_S],
])('after %d seconds a server is up for %s, which stands for %d seconds', (seconds, text, standsFor) => {
  // The unit is chosen before rounding: 59.5 minutes are still below an hour and read "60
  // minutes".
  expect(formatUptime(since, after(seconds))).toBe(text)
  expect(uptimeTickMs(since, after(seconds))).toBe(standsFor * 1_000)
})

it('tells the day of a start only when it was not within the last 24 hours', () => {
  expect(formatStartTime(since, after(23 * HOUR_S))).toBe('07:05:09')
  expect(formatStartTime(since, after(25 * HOUR_S))).toBe('Mar 3, 2026 07:05:09')
})

it.each([
  [undefined, '—'],
  ['soon', '—'],
  [0, '—'],
  [45, '45s'],
  [59.6, '1m'],
  [125, '2m 5s'],
  [3599, '59m 59s'],
  [3600, '1h'],
  [3725, '1h 2m'],
])('an average start-up of %s seconds reads %s', (seconds, text) => {
  // Rounding comes before the split, so 59.6 becomes 60 and reads "1m", without a part for zero
  // seconds. 3725 is 1h 2m 5s, of which the two largest units stay.
  expect(formatAverageStartup(seconds)).toBe(text)
})
