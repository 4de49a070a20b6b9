import { expect, it } from 'vitest'
import { mergeSamples } from './samples'
import { buildDatasets, percentTop } from './series'

const seriesOf = (samples: object[], hasAddOn = false) =>
  buildDatasets(mergeSamples([], samples as never[]), hasAddOn)

it('draws what the samples hold', () => {
  const series = seriesOf([
    {
      date: 1,
      cpu_usage: 103.5,
      io: { disk: { r: 5, w: -1 } },
      a2s: { players: 3 },
      pellmark: { aiCount: 7 },
    },
    { date: 2, memory_usage: 4, io: { disk: { r: 18_446_744_073_709_551_615n, w: -1 } } },
  ])
  expect(series.map(({ label, data }) => [label, data])).toEqual([
    ['CPU Usage (%)', [103.5, Number.NaN]],
    ['Memory Usage (%)', [Number.NaN, 4]],
    ['I/O Read (b)', [5, 0]],
    ['Players', [3, 0]],
  ])
  expect(percentTop(series)).toBe(110)
})

it('draws what an add-on measures, where the server has one', () => {
  const samples = [{ date: 1 }, { date: 2, pellmark: { serverFps: 30.5, entityCount: 9 } }]
  const labels = (hasAddOn: boolean) => seriesOf(samples, hasAddOn).map(({ label }) => label)
  expect(labels(true).slice(2)).toEqual(['FPS', 'Entity Count'])
  expect(labels(false)).toHaveLength(2)
})
