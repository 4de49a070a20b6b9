/*
 * Checks how samples become one point for each minute, from a stored history as well as live, and
 * how live points join that history.
 */
import { expect, it } from 'vitest'
import { averageLoad, gatherMinutes, loadHistory, withPoint, type LoadSample } from './hostLoad'

const at = (clock: string) => Date.parse(`2026-03-03T${clock}Z`)
const sample = (cpu: number, goroutines = 0): LoadSample => ({
  agent: { cpu: cpu / 10, memory: 1, goroutines },
  system: { cpu, memory: 256 },
})

// The three samples of 12:00 share one point: the system's CPU is (10 + 15.03 + 0) / 3 = 8.34, its
// memory (256 + 256 + 0) / 3 of 1,024 bytes = 16.67 percent, and 11 / 3 threads round to 4. The
// sample of 12:03 comes first and has its date as text, yet ends up last.
it('draws one point for each minute, with the means of its samples', () => {
  const history = [
    { ...sample(50, 11), date: String(at('12:03:00') / 1_000) },
    { ...sample(10, 4), date: at('12:00:05') / 1_000 },
    { ...sample(15.03, 7), date: at('12:00:55') / 1_000 },
    { date: at('12:00:58') / 1_000 }, // figures that are missing count as 0
    sample(99), // nobody knows when
  ]
  expect(loadHistory(history, 1_024)).toEqual([
    {
      time: at('12:00:00'),
      agentCpu: 0.83,
      agentMemory: 0.67,
      systemCpu: 8.34,
      systemMemory: 16.67,
      threads: 4,
    },
    {
      time: at('12:03:00'),
      agentCpu: 5,
      agentMemory: 1,
      systemCpu: 50,
      systemMemory: 25,
      threads: 11,
    },
  ])
})

it('tells no share of a memory whose size is unknown', () => {
  expect(averageLoad(at('12:00:00'), [sample(20)])).toMatchObject({ systemCpu: 20, systemMemory: NaN })
})

// 12:02 and 12:03 lie before the last point, so they become 12:06 and 12:07. The real 12:07 isn't
// earlier than that and keeps its time, which is why 12:07 appears twice.
it('never runs back in time, though the history of a host can end in the future', () => {
  let history = loadHistory([{ ...sample(10), date: at('12:05:00') / 1_000 }])
  for (const clock of ['12:02:00', '12:03:00', '12:07:00', '12:08:00'])
    history = withPoint(history, averageLoad(at(clock), [sample(20)]))
  const times = ['12:05:00', '12:06:00', '12:07:00', '12:07:00', '12:08:00']
  expect(history.map(({ time }) => time)).toEqual(times.map(at))
})

it('hands on live samples when their minute is over, whoever notices first', () => {
  const finished: [number, (number | undefined)[]][] = []
  const minutes = gatherMinutes((minute, samples) =>
    finished.push([minute, samples.map(({ system }) => system?.cpu)]),
  )
  minutes.take(sample(1), at('12:00:10'))
  minutes.endMinute(at('12:00:30'))
  minutes.take(sample(2), at('12:00:40'))
  expect(finished).toEqual([])
  // A sample of the next minute closes the open one before it is added, so 3 isn't among the
  // samples handed on.
  minutes.take(sample(3), at('12:01:05'))
  expect(finished).toEqual([[at('12:00:00'), [1, 2]]])
  minutes.endMinute(at('12:02:00'))
  // Nothing has been gathered since the last call, so the minute isn't handed on twice.
  minutes.endMinute(at('12:02:30'))
  expect(finished.slice(1)).toEqual([[at('12:01:00'), [3]]])
})
