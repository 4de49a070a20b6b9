/*
 * Runs a poll in a bare effect scope on fake timers and holds every answer back by hand, so the
 * test decides when a task ends.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePolling } from './usePolling'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('polling never runs twice at a time and ends with its component', async () => {
  const answers: (() => void)[] = []
  const signals: AbortSignal[] = []
  const screen = effectScope()
  screen.run(() =>
    usePolling(gone => {
      signals.push(gone)
      return new Promise<void>(done => answers.push(done))
    }, 1_000),
  )
  await vi.advanceTimersByTimeAsync(3_500)
  expect(answers).toHaveLength(1)
  answers[0]!()
  // The ticks at 1, 2 and 3 s returned early; the one at 4 s finds the first task done.
  await vi.advanceTimersByTimeAsync(1_000)
  expect(answers).toHaveLength(2)

  screen.stop()
  expect(signals[1]!.aborted).toBe(true)
  answers[1]!()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(answers).toHaveLength(2)
})
