/*
 * Checks the rounded lengths of day, night and cycle.
 */
import { expect, it } from 'vitest'
import { calculateDayNightCycle, tenths } from './dayNightCycle'

// At 64 each half lasts 11.25 minutes and rounds to 11, but their sum of 22.5 rounds to 23.
it.each([
  [1, 1, [720, 720, 1440, '60.0', '60.0']],
  [2, 4, [360, 180, 540, '30.0', '15.0']],
  [7, 1, [103, 720, 823, '8.6', '60.0']],
  [64, 64, [11, 11, 23, '0.9', '0.9']],
])('days %d times and nights %d times as fast last %j', (day, night, expected) => {
  const { dayLength, nightLength, cycleLength, dayHour, nightHour } = calculateDayNightCycle(day, night)
  expect([dayLength, nightLength, cycleLength, tenths(dayHour), tenths(nightHour)]).toEqual(expected)
})
