/*
 * Checks how refusals lengthen the wait and how forgetting them resets it, on a faked clock.
 */
import { expect, it, vi } from 'vitest'
import { forgetRefusedSignIns, noteRefusedSignIn, signInDelayMs } from './signInPatience'

it('waits longer after each refusal, up to a minute', () => {
  vi.useFakeTimers()
  const waits = Array.from({ length: 6 }, () => {
    noteRefusedSignIn('Alpha', Date.now())
    return signInDelayMs('Alpha') / 1_000
  })
  // Doubling 40 would give 80, which the limit cuts to 60.
  expect(waits).toEqual([5, 10, 20, 40, 60, 60])
  vi.advanceTimersByTime(60_000)
  expect(signInDelayMs('Alpha')).toBe(0)
  forgetRefusedSignIns('Alpha')
  noteRefusedSignIn('Alpha', Date.now())
  expect(signInDelayMs('Alpha')).toBe(5_000)
  vi.useRealTimers()
})
