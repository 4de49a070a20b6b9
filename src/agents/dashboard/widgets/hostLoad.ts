import { MINUTE } from '@/core/values/time'

/** The load of a host and its agent over time, one point for each minute. */

/** Percent, but bytes in use for the host's memory; as text, too. What an agent leaves out counts as 0. */
export interface LoadSample {
  agent?: { cpu?: number; memory?: number; goroutines?: number }
  system?: { cpu?: number; memory?: number }
}

export interface LoadPoint {
  /** The start of the minute, in ms since 1970. */
  time: number
  agentCpu: number
  agentMemory: number
  systemCpu: number
  /** NaN without the size of the host's memory. */
  systemMemory: number
  threads: number
}

const minuteOf = (time: number) => Math.floor(time / MINUTE) * MINUTE

/** The means of a minute; all but the threads are percent with two decimals. */
export function averageLoad(time: number, samples: readonly LoadSample[], memoryBytes?: number): LoadPoint {
  const mean = (valueOf: (sample: LoadSample) => number | undefined) =>
    samples.reduce((sum, sample) => sum + Number(valueOf(sample) ?? 0), 0) / samples.length
  const percent = (value: number) => Math.round(value * 100) / 100
  return {
    time,
    agentCpu: percent(mean(({ agent }) => agent?.cpu)),
    agentMemory: percent(mean(({ agent }) => agent?.memory)),
    systemCpu: percent(mean(({ system }) => system?.cpu)),
    systemMemory: percent((mean(({ system }) => system?.memory) / Number(memoryBytes)) * 100),
    threads: Math.round(mean(({ agent }) => agent?.goroutines)),
  }
}

/** `date` is in seconds since 1970, as a number or its text. */
export function loadHistory(
  samples: readonly (LoadSample & { date?: number | string })[],
  memoryBytes?: number,
): LoadPoint[] {
  const minutes = new Map<number, LoadSample[]>()
  for (const sample of samples) {
    const minute = minuteOf(Number(sample.date) * 1_000)
    if (!minute) continue // without a date it has no place
    const others = minutes.get(minute)
    if (others) others.push(sample)
    else minutes.set(minute, [sample])
  }
  return [...minutes]
    .sort(([one], [other]) => one - other)
    .map(([minute, found]) => averageLoad(minute, found, memoryBytes))
}

/** A longer history keeps its length: each new point replaces the oldest one. */
const POINTS = 200

/** The history with a live point. A host's clock can be ahead: what would come before the last point follows it. */
export function withPoint(history: readonly LoadPoint[], point: LoadPoint): LoadPoint[] {
  const last = history.at(-1)!.time
  const longer = [...history, point.time < last ? { ...point, time: last + MINUTE } : point]
  return longer.length > POINTS ? longer.slice(1) : longer
}

/** Gathers live samples and hands on those of a minute once it is over. */
export function gatherMinutes(finish: (minute: number, samples: LoadSample[]) => void) {
  let open = 0
  let samples: LoadSample[] = []

  function endMinute(now: number) {
    if (!samples.length || minuteOf(now) === open) return
    const finished = samples
    samples = []
    finish(open, finished)
  }

  return {
    endMinute,
    take(sample: LoadSample, now: number) {
      endMinute(now)
      open = minuteOf(now)
      samples.push(sample)
    },
  }
}
