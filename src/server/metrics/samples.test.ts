import { expect, it } from 'vitest'
import { mergeSamples, normalizeTimestamp, samplesBetween } from './samples'

it.each([
  [1_700_000_000, 1_700_000_000_000],
  ['1700000000', 1_700_000_000_000],
  [1_700_000_000_000, 1_700_000_000_000],
  ['0', 0],
  [undefined, 0],
])('%s is the time %s', (date, time) => {
  expect(normalizeTimestamp(date)).toBe(time)
})

const sample = (date: number, cpu_usage = 0) => ({ id: date, date, cpu_usage })
const all = (count: number) =>
  mergeSamples(
    [],
    Array.from({ length: count }, (_, at) => sample(at + 1, at)),
  )

it('keeps samples in order, and the newest of one time', () => {
  const cached = mergeSamples([], [sample(5), sample(3), { id: 9 }])
  const merged = mergeSamples(cached, [sample(7), sample(5, 50), sample(1), sample(4)])
  expect(merged.map(({ date, cpu_usage }) => [date, cpu_usage])).toEqual([
    ...[
      [1, 0],
      [3, 0],
      [4, 0],
      [5, 50],
      [7, 0],
    ],
  ])
})

it.each([
  [2000, 2000],
  [2001, 1001],
  [4001, 1334],
])('shows %s samples as %s points', (count, points) => {
  expect(samplesBetween(all(count), { min: 0, max: Infinity }, 2000)).toHaveLength(points)
})

it('a single peak outlives the thinning', () => {
  const samples = mergeSamples(all(20_000), [sample(7_001, 99_999)])
  const shown = samplesBetween(samples, { min: 5_000_000, max: 15_000_000 }, 2000)
  expect(Math.max(...shown.map(({ cpu_usage }) => cpu_usage ?? 0))).toBe(99_999)
  expect(shown.length).toBeLessThanOrEqual(2000)
})
