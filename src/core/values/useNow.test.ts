/*
 * Steps a countdown through fake time, second by second.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCountdown } from './useNow'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('a countdown ends at 0', () => {
  // The scope takes the place of a component, and stopping it ends the watcher.
  const screen = effectScope()
  const left = screen.run(() => useCountdown(Date.now() + 2_500))!
  const seen = [left.value]
  for (let second = 0; second < 4; second++) {
    vi.advanceTimersByTime(1_000)
    seen.push(left.value)
  }
  // Parts of a second round up: 2.5 s show as 3, then 1.5 as 2 and 0.5 as 1.
  expect(seen).toEqual([3, 2, 1, 0, 0])
  screen.stop()
})
