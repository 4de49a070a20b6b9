/*
 * Checks `serverLoad` through `draw`, which runs its two steps in the order they need:
 * `findMeasures` picks the lines from the samples, then `generateChartData` fills them. The tests
 * cover which lines are chosen, how values line up with times, and how underflowed counters are
 * drawn.
 */
import { expect, it } from 'vitest'
import type { MetricsSample } from '@/core/protocol/serverFigures'
import { findMeasures, generateChartData, withSample, type ServerLoad } from './serverLoad'

const draw = (samples: MetricsSample[], hasAddOn = false) => {
  const measures = findMeasures(samples, hasAddOn)
  return { measures, load: generateChartData(measures, samples) }
}
const labels = ({ datasets }: ServerLoad) => datasets.map(({ label }) => label)
/**
 * The first series of that label, though "FPS" can occur twice; undefined when the line isn't
 * drawn.
 */
const values = ({ datasets }: ServerLoad, label: string) =>
  datasets.find(series => series.label === label)?.data

const LOAD = ['CPU Usage (%)', 'Memory Usage (%)']

// Disk and game figures are judged by the first sample, so the later 5 brings no disk lines;
// add-on figures count from whichever sample has them. The flag is true for each row and adds
// nothing by itself.
it.each<[string, MetricsSample[], string[]]>([
  ['no history', [], []],
  [
    'an agent without disk figures',
    [{ io: { disk: { r: -1, w: -1 } } }, { io: { disk: { r: 5, w: 5 } } }],
    [],
  ],
  ['players but no queue', [{ a2s: { players: 3, fps: 60 } }], ['FPS']],
  [
    'all that a game tells',
    [{ a2s: { players: 0, players_queued: 0, fps: 60, fps_avg: 59, entity_count: 9 } }],
    ['Players', 'Players Queued', 'FPS', 'FPS Average', 'Entity Count'],
  ],
  ['an add-on', [{}, { pellmark: { serverFps: 60, tickTimeAvg: 1 } }], ['FPS', 'Avg. Tick Time (ms)']],
])('a server with %s is drawn with what it is measured by', (_, samples, more) => {
  expect(labels(draw(samples, true).load)).toEqual([...LOAD, ...more])
})

it('keeps every value under the time of its own sample', () => {
  const players = (count: number) => ({ players: count, players_queued: 0 })
  const { measures, load } = draw([
    { date: 60, cpu_usage: 10, a2s: players(1) },
    { date: '120', cpu_usage: 20 },
    { date: 180, a2s: players(3) },
  ])
  const grown = withSample(withSample(load, measures, { date: 240, cpu_usage: 40 }), measures, {
    date: 300,
    a2s: players(5),
  })
  expect(grown.labels).toEqual([60_000, 120_000, 180_000, 240_000, 300_000])
  // NaN keeps the place of a sample that lacks the figure: left out, the 40 of 240 s would slip
  // under 180 s.
  expect(values(grown, 'CPU Usage (%)')).toEqual([10, 20, Number.NaN, 40, Number.NaN])
  expect(values(grown, 'Players')).toEqual([1, Number.NaN, 3, Number.NaN, 5])
})

it('draws a disk counter that fell below 0 as 0', () => {
  const { load } = draw([{ io: { disk: { r: 2n ** 64n - 1n, w: 2n ** 63n - 1n } } }])
  expect(values(load, 'I/O Read (b)')).toEqual([0])
  // 2^63 - 1 is the highest count that isn't taken for an underflow; as a double it rounds to
  // 2^63.
  expect(values(load, 'I/O Write (b)')).toEqual([2 ** 63])
})
