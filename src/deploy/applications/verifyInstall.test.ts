import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { verifyInstall } from './verifyInstall'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['stays', (s: number) => s >= 3, 'verified', 12],
  ['goes again', (s: number) => s < 6, 'vanished', 6],
  ['never comes', () => false, 'timeout', 120],
  ['comes last of all', (s: number) => s >= 120, 'verified', 120],
  ['stays, with answers lost', (s: number) => (s % 2 ? undefined : true), 'verified', 12],
])('an instance that %s', async (_, isThere, outcome, afterS) => {
  const start = Date.now()
  const read = async () => {
    const answer = isThere((Date.now() - start) / 1_000)
    return answer === undefined ? undefined : answer ? [{ id: 'db' }] : []
  }
  const verified = verifyInstall('db', read).then(result => [result, (Date.now() - start) / 1_000])
  await vi.advanceTimersByTimeAsync(130_000)
  expect(await verified).toEqual([outcome, afterS])
})
