import { formatBytes } from '@/core/values/bytes'

/** Percent, disk bytes, players, frame rates, counts and milliseconds each have a scale of their own. */
export type MetricsAxis = 'y' | 'y1' | 'y2' | 'y3' | 'y4' | 'y5'

interface Series {
  yAxisID?: string
  data: readonly unknown[]
}

/** High enough for every slot of the server and for every player in the data, those in the queue too. */
export function playersAxisTop(slots: number, series: readonly Series[]) {
  let top = Math.max(1, Number.isFinite(slots) ? slots : 0)
  for (const { yAxisID, data } of series) {
    if (yAxisID !== 'y2') continue
    for (const value of data) if (typeof value === 'number' && value > top) top = value
  }
  return top
}

export function metricText(axis: string | undefined, value: number) {
  switch (axis) {
    case 'y1':
      return formatBytes(value)
    case 'y2':
    case 'y3':
    case 'y4':
      return `${value}`
    case 'y5':
      return `${value.toFixed(2)}ms`
    default:
      return `${value.toFixed(2)}%`
  }
}
