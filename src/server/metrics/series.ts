import type { ChartData, ChartDataset } from 'chart.js'
import type { WholeNumber } from '@/core/protocol/envelope'
import type { MetricsSample } from '@/core/protocol/serverFigures'
import { fadingFill, MEASURE_COLORS } from '@/frame/charts/chartLook'
import type { MetricsAxis } from '@/frame/charts/metricsAxes'
import { isUnderflowed } from '@/frame/charts/serverLoad'
import type { TimedSample } from './samples'

export type MetricsHistory = ChartData<'line', number[], unknown>

type Figure = (sample: MetricsSample) => unknown

/** What the samples were measured by: only what they hold gets a line. */
export function buildDatasets(
  samples: readonly TimedSample[],
  hasAddOn: boolean,
): ChartDataset<'line', number[]>[] {
  const [first] = samples
  if (!first) return []
  const { cpu, memory, diskRead, diskWrite, players, queued, fps, fpsAverage, entities, ai, tickTime } =
    MEASURE_COLORS

  const line = (label: string, yAxisID: MetricsAxis, borderColor: string, figure: Figure, missing = 0) => ({
    label,
    yAxisID,
    borderColor,
    data: samples.map(sample => numberFrom(figure(sample), missing)),
  })
  const filled = (...options: Parameters<typeof line>) => ({
    ...line(...options),
    fill: true,
    backgroundColor: fadingFill(options[2], options[1] === 'y' ? undefined : 0.05),
  })
  const has = (figure: keyof NonNullable<MetricsSample['a2s']>) => !!first.a2s && figure in first.a2s
  const read: Figure = ({ io }) => diskBytes(io?.disk?.r)
  const written: Figure = ({ io }) => diskBytes(io?.disk?.w)
  const hasDisk = (figure: Figure) => !!first.io?.disk && samples.some(sample => !!figure(sample))
  const addOnHas = (figure: keyof NonNullable<MetricsSample['pellmark']>) =>
    hasAddOn && samples.some(({ pellmark }) => typeof pellmark?.[figure] === 'number')

  const lines: (ChartDataset<'line', number[]> | false)[] = [
    filled('CPU Usage (%)', 'y', cpu, ({ cpu_usage }) => cpu_usage, Number.NaN),
    line('Memory Usage (%)', 'y', `${memory}bf`, ({ memory_usage }) => memory_usage, Number.NaN),
    hasDisk(read) && filled('I/O Read (b)', 'y1', diskRead, read),
    hasDisk(written) && filled('I/O Write (b)', 'y1', diskWrite, written),
    has('players') && line('Players', 'y2', players, ({ a2s }) => a2s?.players),
    has('players_queued') && line('Players Queued', 'y2', queued, ({ a2s }) => a2s?.players_queued),
    has('fps') && line('FPS', 'y3', fps, ({ a2s }) => a2s?.fps),
    has('fps_avg') && line('FPS Average', 'y3', fpsAverage, ({ a2s }) => a2s?.fps_avg),
    has('entity_count') && line('Entity Count', 'y4', entities, ({ a2s }) => a2s?.entity_count),
    addOnHas('serverFps') && line('FPS', 'y3', fps, ({ pellmark }) => pellmark?.serverFps),
    addOnHas('aiCount') && line('AI Count', 'y4', ai, ({ pellmark }) => pellmark?.aiCount),
    addOnHas('entityCount') && line('Entity Count', 'y4', entities, ({ pellmark }) => pellmark?.entityCount),
    addOnHas('tickTimeAvg') &&
      line('Avg. Tick Time (ms)', 'y5', tickTime, ({ pellmark }) => pellmark?.tickTimeAvg),
  ]
  return lines.filter(line => line !== false)
}

const numberFrom = (value: unknown, missing: number) => (typeof value === 'number' ? value : missing)

/** Without a figure agents write -1; a counter that fell below zero shows as a huge value. */
const diskBytes = (count: WholeNumber | undefined) =>
  count === undefined || count < 0 || isUnderflowed(count, 64) ? 0 : Number(count)

/** The percent axis reaches a full hundred, and beyond it in tens. */
export function percentTop(datasets: readonly ChartDataset<'line', number[]>[]) {
  let top = 100
  for (const { yAxisID = 'y', data } of datasets)
    if (yAxisID === 'y') for (const value of data) if (value > top) top = value
  return Math.ceil(top / 10) * 10
}
