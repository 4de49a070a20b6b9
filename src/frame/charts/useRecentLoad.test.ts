/*
 * Runs `useRecentLoad` against a mocked agent and fake timers, losing the connection three times
 * with a different history after each.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { dropConnection, newConnection, storeConnection } from '@/core/connections/registry'
import { useRecentLoad } from './useRecentLoad'

/**
 * Hoisted, as `vi.mock` is moved above the other statements.
 */
const history = vi.hoisted(() => ({ times: [] as number[] }))
vi.mock('@/core/asking/askAgent', () => ({
  askAgent: async () => ({ status: 'ok', parameters: { metrics: history.times.map(date => ({ date })) } }),
}))

const screen = effectScope()
afterEach(() => {
  screen.stop()
  dropConnection('fra')
  vi.useRealTimers()
})

it('fills in what was measured while the connection was lost, and keeps what a restarted agent has forgotten', async () => {
  vi.useFakeTimers()
  const connection = newConnection({ name: 'fra', isAuthenticated: true })
  storeConnection(connection)
  async function loseConnection() {
    connection.isAuthenticated = false
    // Lets the watcher see the sign-out; out and in again within one turn would look like no
    // change.
    await vi.advanceTimersByTimeAsync(0)
    connection.isAuthenticated = true
    await vi.advanceTimersByTimeAsync(30_000)
  }
  const { load } = screen.run(() => useRecentLoad('fra', 'dayz', 'dayz_pc'))!
  // The second history adds 2, and the empty one must not wipe the chart.
  for (const times of [[1], [1, 2], []]) {
    history.times = times
    await loseConnection()
  }
  expect(load.value?.labels).toEqual([1_000, 2_000])
})
