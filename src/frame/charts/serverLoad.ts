import type { ChartData, ChartDataset } from 'chart.js'
import type { WholeNumber } from '@/core/protocol/envelope'
import type { MetricsSample } from '@/core/protocol/serverFigures'
import { fadingFill, MEASURE_COLORS } from './chartLook'
import type { MetricsAxis } from './metricsAxes'

/** The load of a server as `MetricsChart` draws it: each series has one value for each of the `labels`. */
export type ServerLoad = ChartData<'line', number[], unknown>

/** One line of the chart, without its values. */
interface Measure {
  look: Omit<ChartDataset<'line', number[]>, 'data'>
  valueOf: (sample: MetricsSample) => number
}

const NO_DISK_FIGURES = -1

/** What a server is measured by, as its samples show. Some games come with an add-on that measures more. */
export function findMeasures(samples: readonly MetricsSample[], hasAddOn: boolean): Measure[] {
  const { io, a2s } = samples[0] ?? {}
  const hasDisk = !!io?.disk && io.disk.r !== NO_DISK_FIGURES && io.disk.w !== NO_DISK_FIGURES
  const hasPlayers = isNumber(a2s?.players) && isNumber(a2s.players_queued)
  const addOnHas = (figure: AddOnFigure) =>
    hasAddOn && samples.some(sample => isNumber(sample.pellmark?.[figure]))
  const { cpu, memory, diskRead, diskWrite, players, queued, fps, fpsAverage, entities, ai, tickTime } =
    MEASURE_COLORS

  const measures: (Measure | false)[] = [
    filled('CPU Usage (%)', 'y', cpu, sample => sample.cpu_usage),
    line('Memory Usage (%)', 'y', `${memory}bf`, sample => sample.memory_usage),
    hasDisk && filled('I/O Read (b)', 'y1', diskRead, sample => diskBytes(sample.io?.disk?.r)),
    hasDisk && straight(filled('I/O Write (b)', 'y1', diskWrite, sample => diskBytes(sample.io?.disk?.w))),
    hasPlayers && line('Players', 'y2', players, sample => sample.a2s?.players),
    hasPlayers && line('Players Queued', 'y2', queued, sample => sample.a2s?.players_queued),
    isNumber(a2s?.fps) && line('FPS', 'y3', fps, sample => sample.a2s?.fps),
    isNumber(a2s?.fps_avg) && line('FPS Average', 'y3', fpsAverage, sample => sample.a2s?.fps_avg),
    isNumber(a2s?.entity_count) && line('Entity Count', 'y4', entities, sample => sample.a2s?.entity_count),
    addOnHas('serverFps') && line('FPS', 'y3', fps, addOnFigure('serverFps')),
    addOnHas('aiCount') && line('AI Count', 'y4', ai, addOnFigure('aiCount')),
    addOnHas('entityCount') && line('Entity count', 'y4', entities, addOnFigure('entityCount')),
    addOnHas('tickTimeAvg') && line('Avg. Tick Time (ms)', 'y5', tickTime, addOnFigure('tickTimeAvg')),
  ]
  return measures.filter(measure => measure !== false)
}

function line(
  label: string,
  yAxisID: MetricsAxis,
  borderColor: string,
  figureOf: (sample: MetricsSample) => number | undefined,
): Measure {
  return {
    look: { label, yAxisID, borderColor },
    // A gap: without it, later values would slip under the time of a sample that lacks this one.
    valueOf: sample => figureOf(sample) ?? Number.NaN,
  }
}

function filled(...[label, axis, color, figureOf]: Parameters<typeof line>): Measure {
  const { look, valueOf } = line(label, axis, color, figureOf)
  const fill = fadingFill(color, axis === 'y' ? undefined : 0.05) // amber over the blue of the load turns gray
  return { look: { ...look, fill: true, backgroundColor: fill }, valueOf }
}

const straight = ({ look, valueOf }: Measure): Measure => ({ look: { ...look, tension: 0 }, valueOf })

type AddOnFigure = keyof NonNullable<MetricsSample['pellmark']>

const addOnFigure = (figure: AddOnFigure) => (sample: MetricsSample) => {
  const value = sample.pellmark?.[figure]
  return isNumber(value) ? round(value) : 0
}

function diskBytes(count: WholeNumber | undefined) {
  if (count === undefined || count === NO_DISK_FIGURES) return undefined
  return isUnderflowed(count, 64) ? 0 : Number(count)
}

/** Whether a counter of so many bits fell below 0, which shows as a huge value. */
export const isUnderflowed = (count: WholeNumber, bits: number) =>
  count >= 2n ** BigInt(bits - 1) && count < 2n ** BigInt(bits)

const isNumber = (value: unknown) => typeof value === 'number'
const round = (value: number) => Math.round(value * 100) / 100

export const timeOf = ({ date }: MetricsSample) => Math.trunc(Number(date)) * 1_000

export const generateChartData = (
  measures: readonly Measure[],
  samples: readonly MetricsSample[],
): ServerLoad => ({
  labels: samples.map(timeOf),
  datasets: measures.map(({ look, valueOf }) => ({
    ...look,
    data: samples.map(sample => round(valueOf(sample))),
  })),
})

/** With one more sample, and without the oldest beyond `kept`. Live values keep all their decimals. */
export const withSample = (
  load: ServerLoad,
  measures: readonly Measure[],
  sample: MetricsSample,
  kept = Infinity,
): ServerLoad => ({
  labels: [...load.labels!, timeOf(sample)].slice(-kept),
  datasets: load.datasets.map((series, index) => ({
    ...series,
    data: [...series.data, measures[index]!.valueOf(sample)].slice(-kept),
  })),
})
