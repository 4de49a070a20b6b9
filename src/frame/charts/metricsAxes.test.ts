import { expect, it } from 'vitest'
import { metricText, playersAxisTop } from './metricsAxes'

it.each([
  ['an idle server without slots', 0, [], 1],
  ['a queue longer than the slots', 32, [12, 40, null, 'n/a', Number.NaN], 40],
  ['few players', 32, [3], 32],
  ['an unknown number of slots', Number.NaN, [3], 3],
])('the players axis holds %s', (_, slots, data, top) => {
  const series = [
    { yAxisID: 'y2', data },
    { yAxisID: 'y', data: [99] },
  ]
  expect(playersAxisTop(slots, series)).toBe(top)
})

it.each([
  ['y', 250, '250.00%'],
  [undefined, 1.234, '1.23%'],
  ['y1', 1536, '1.5 KB'],
  ['y2', 47, '47'],
  ['y5', 16.667, '16.67ms'],
])('a value of axis %s reads %s as %s', (axis, value, text) => {
  expect(metricText(axis, value)).toBe(text)
})
