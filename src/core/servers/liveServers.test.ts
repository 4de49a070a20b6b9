import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { dropConnection, newConnection, storeConnection } from '../connections/registry'
import { wsBus } from '../connections/wsBus'
import type { ServerRecord } from '../protocol/servers'
import { listServers } from './listServers'
import { findLiveServer, holdServer, useLiveServer } from './liveServers'

const asked = vi.hoisted(() => [] as { action: string; answer: (reply: object) => void }[])
vi.mock('../asking/askAgent', () => ({
  askAgent: (_agent: string, action: string) => new Promise(answer => asked.push({ action, answer })),
}))

/** Answers the oldest of these requests, or with `place` a later one. */
async function answer(action: string, reply: object, place = 0) {
  const request = asked.filter(request => request.action === action)[place]!
  asked.splice(asked.indexOf(request), 1)
  request.answer(reply)
  await vi.advanceTimersByTimeAsync(0)
}
const record = (record: ServerRecord) => ({ status: 'ok', server: record })
const count = (action: string) => asked.filter(request => request.action === action).length
const push = (data: object) =>
  wsBus.emit('data', {
    agent: 'a',
    data: { action: 'subscription_event', parameters: { topic: 7, event: 'server.metrics', data } },
  })

beforeEach(() => {
  vi.useFakeTimers()
  storeConnection(newConnection({ name: 'a', isConnected: true, isAuthenticated: true }))
})
afterEach(() => {
  asked.length = 0
  dropConnection('a')
  vi.useRealTimers()
})

it('asks once for all who show a server, and lets go of it with the last', async () => {
  const screens = [effectScope(), effectScope()]
  const [one, other] = screens.map(screen => screen.run(() => useLiveServer('a', 7))!)
  expect(one).toBe(other)
  await vi.advanceTimersByTimeAsync(0)
  expect([count('server'), count('subscribe')]).toEqual([1, 1])

  await answer('server', record({ id: 7, state: 'server.running' }))
  await answer('server_a2s', { status: 'ok', parameters: { response: { Players: 3, MaxPlayers: 60 } } })
  push({ id: 4711, cpu_usage: 50, a2s: { players: 4 } })
  expect(one).toMatchObject({
    record: { id: 7, cpu_usage: 50 },
    meta: { status: true, playerCount: 4, playerMaxCount: 60 },
  })

  screens[0]!.stop()
  await vi.advanceTimersByTimeAsync(5_000)
  expect([count('server'), count('server_a2s')]).toEqual([1, 0]) // its players are pushed anyway
  screens[1]!.stop()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([count('server'), count('unsubscribe')]).toEqual([1, 1])
  expect(findLiveServer('a', 7)).toBeUndefined()
})

it('asks for the version of a game that has started, also when its players are pushed without it', async () => {
  const screen = effectScope()
  const live = screen.run(() => useLiveServer('a', 7))!
  await vi.advanceTimersByTimeAsync(0)
  await answer('server', record({ id: 7, state: 'server.stopped' }))

  push({ state: 'server.running' })
  await vi.advanceTimersByTimeAsync(0)
  await answer('server_a2s', { status: 'error', error: 'a2s-error', details: 'Still starting' })
  push({ a2s: { players: 4 } })
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', record({ id: 7, state: 'server.running' }))
  push({ a2s: { players: 6 } }) // newer than the answer that is still to come
  await answer('server_a2s', { status: 'ok', parameters: { response: { Players: 4, Version: '1.28' } } })
  expect(live.meta).toMatchObject({ status: true, playerCount: 6, gameVersion: '1.28' })

  push({ a2s: { players: 5 } })
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', record({ id: 7, state: 'server.running' }))
  expect(count('server_a2s')).toBe(0)
  screen.stop()
})

it('takes no older answer after a newer one, and knows when the server is gone', async () => {
  const { live, letGo } = holdServer('a', 7)
  void live.refresh()
  void live.refresh()
  await answer('server', record({ state: 'server.stopped' }), 1)
  await answer('server', record({ state: 'server.running' }))
  expect(live.record?.state).toBe('server.stopped')

  void live.refresh()
  await answer('server', { status: 'error', error: 'unknown-server', details: '' })
  expect(live.isGone).toBe(true)
  letGo()
})

it.each([
  ['has changed since', true, { busy: true, action: 'server_restart' }],
  ['has only repeated since', false, { busy: false }],
])('takes no answer about what a push %s', async (_case, isLate, internal_state) => {
  const idle = { id: 7, state: 'server.running', internal_state: { busy: false } } as const
  const { live, letGo } = holdServer('a', 7, { known: idle })
  void listServers('a')
  void live.refresh()
  push({ state: 'server.running', internal_state, cpu_usage: 50 })
  await answer('servers', { status: 'ok', servers: [{ ...idle, version: 'listed' }] })
  await answer('server', record({ ...idle, version: 'asked' }))
  expect(live.record).toMatchObject({ internal_state })
  expect(live.record?.version).toBe(isLate ? undefined : 'asked')

  expect(count('server')).toBe(isLate ? 1 : 0) // it is asked once more
  if (isLate) await answer('server', record({ ...idle, state: 'server.stopped' }))
  expect(live.record?.state).toBe(isLate ? 'server.stopped' : 'server.running')
  letGo()
})

it.each([
  ['server.stopped', undefined, 1],
  ['server.start', 'server.start', 0],
] as const)('a first record "%s" after a push of "server.start" shows %s', async (state, shown, again) => {
  const { live, letGo } = holdServer('a', 7)
  void live.refresh()
  push({ state: 'server.start' })
  await answer('server', record({ id: 7, state }))
  expect(live.record?.state).toBe(shown)
  expect(count('server')).toBe(again)
  letGo()
})
