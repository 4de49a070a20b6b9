import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '../connections/registry'
import { HOUR, MINUTE } from '../values/time'
import { askOnce, askThroughLoss } from './askThroughLoss'

const asked = vi.hoisted(() => [] as ((reply: object) => void)[])
vi.mock('./askAgent', () => ({
  askAgent: () => new Promise(resolve => asked.push(resolve)),
}))

const connection = newConnection({ name: 'fra', isConnected: true, isAuthenticated: true })
const connect = (isThere: boolean) =>
  Object.assign(connection, { isConnected: isThere, isAuthenticated: isThere })

beforeEach(() => {
  vi.useFakeTimers()
  asked.length = 0
  connect(true)
  storeConnection(connection)
})
afterEach(() => {
  dropConnection('fra')
  vi.useRealTimers()
})

it('asks again once a lost connection is back', async () => {
  const answer = askThroughLoss('fra', 'titles_status', {})
  await vi.advanceTimersByTimeAsync(0)
  connect(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toHaveLength(1)
  connect(true)
  await vi.advanceTimersByTimeAsync(1_000)
  asked[1]!({ status: 'ok', titles: [] })
  expect(await answer).toEqual({ status: 'ok', titles: [], wasRepeated: true })
})

it('never repeats by itself what may be asked only once', async () => {
  const answer = askOnce('fra', 'server_import', { archive: 'a', id: 'b', ports: {} })
  await vi.advanceTimersByTimeAsync(0)
  connect(false)
  expect(await answer).toBe('lost')
  expect(asked).toHaveLength(1)
})

it('still waits for an agent after a sleep, with which the timers come at once', async () => {
  connect(false)
  const answer = askThroughLoss('fra', 'titles_status', {}, undefined, 5 * MINUTE)
  const waking = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + HOUR)
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  waking.mockRestore()
  connect(true)
  await vi.advanceTimersByTimeAsync(0)
  asked[0]!({ status: 'ok', titles: [] })
  expect(await answer).toMatchObject({ status: 'ok' })
})

it('gives up on an agent that stays away', async () => {
  connect(false)
  const answer = askThroughLoss('fra', 'titles_status', {}, undefined, 60_000)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await answer).toMatchObject({ status: 'error', error: 'unsent' })
})
