import type { MetricsSample } from '@/core/protocol/serverFigures'

/** A sample with the time at which it was taken, in ms since 1970. */
export interface TimedSample extends MetricsSample {
  timestamp: number
}

const YEAR_2100_S = 4_102_444_800

/** Agents write seconds, and some milliseconds; 0 for what is no time. */
export function normalizeTimestamp(value: unknown): number {
  const time = Number.parseInt(String(value), 10) || 0
  return time < YEAR_2100_S ? time * 1_000 : time
}

/** Adds samples to others that are in order; at one time only the newest stays. */
export function mergeSamples(cached: readonly TimedSample[], more: readonly MetricsSample[]): TimedSample[] {
  const added = more
    .map(sample => ({ ...sample, timestamp: normalizeTimestamp(sample.date ?? sample.timestamp) }))
    .filter(({ timestamp }) => timestamp > 0)
    .sort((one, other) => one.timestamp - other.timestamp)

  const merged: TimedSample[] = []
  let next = 0
  const take = (sample: TimedSample) => {
    if (merged.at(-1)?.timestamp === sample.timestamp) merged.pop()
    merged.push(sample)
  }
  for (const sample of cached) {
    while (next < added.length && added[next]!.timestamp < sample.timestamp) take(added[next++]!)
    take(sample)
  }
  for (; next < added.length; next++) take(added[next]!)
  return merged
}

/** Those between two times, thinned to at most `limit`. Peaks of CPU and memory stay. */
export function samplesBetween(
  samples: readonly TimedSample[],
  { min, max }: { min: number; max: number },
  limit: number,
): TimedSample[] {
  const shown = samples.filter(({ timestamp }) => timestamp >= min && timestamp <= max)
  const size = Math.ceil(shown.length / limit)
  if (size <= 1) return shown
  return Array.from({ length: Math.ceil(shown.length / size) }, (_, run) =>
    joined(shown.slice(run * size, (run + 1) * size)),
  )
}

function joined(run: readonly TimedSample[]): TimedSample {
  const last = run.at(-1)!
  if (run.length === 1) return last
  const highest = (figure: 'cpu_usage' | 'memory_usage') =>
    run.reduce((most, sample) => Math.max(most, sample[figure] ?? 0), 0)
  return { ...last, cpu_usage: highest('cpu_usage'), memory_usage: highest('memory_usage') }
}
