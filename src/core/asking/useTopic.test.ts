/*
 * Checks which subscribe and unsubscribe messages reach an agent, and which pushed events reach a
 * listener, with effect scopes in place of screens. The fake socket writes each request to `sent`,
 * while `push` puts events straight on the bus. Topics live in a map shared by all tests, so each
 * test has to stop its scopes, or the next would find a listener left on server 5.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { dropConnection, newConnection, storeConnection, type AgentConnection } from '../connections/registry'
import { wsBus } from '../connections/wsBus'
import { useTopic } from './useTopic'

let record: AgentConnection
let sent: string[]

beforeEach(() => {
  sent = []
  const send = (text: string) => {
    const { action, parameters } = JSON.parse(text)
    sent.push(`${action} ${parameters.topic}`)
  }
  record = newConnection({ name: 'Alpha', isConnected: true, isAuthenticated: true })
  record.websocket = { send } as unknown as WebSocket
  storeConnection(record)
})
afterEach(() => dropConnection('Alpha'))

function open(take = vi.fn()) {
  const screen = effectScope()
  screen.run(() => useTopic('Alpha', 5, 'server.metrics', take))
  return { take, leave: () => screen.stop() }
}
/**
 * Listening and leaving queue their word to the agent as microtasks; one awaited promise lets
 * those already queued run first.
 */
const settle = () => Promise.resolve()
const push = (topic: unknown, event = 'server.metrics', data: unknown = { id: 1 }) =>
  wsBus.emit('data', {
    agent: 'Alpha',
    data: { action: 'subscription_event', parameters: { topic, event, data } },
  })

it('tells the agent of the first listener and of the last', async () => {
  const [first, second] = [open(), open()]
  await settle()
  push('5')
  push('6')
  push('5', 'rcon.message', 'hello')
  expect(first.take).toHaveBeenCalledExactlyOnceWith({ id: 1 })

  first.leave()
  await settle()
  push(5)
  expect([first.take, second.take].map(({ mock }) => mock.calls.length)).toEqual([1, 2])

  second.leave()
  // Opened before the queued check runs, so that check counts one listener again and sends
  // nothing.
  const next = open() // the next screen shows the same server
  await settle()
  expect(sent).toEqual(['subscribe 5'])
  next.leave()
  await settle()
  expect(sent).toEqual(['subscribe 5', 'unsubscribe 5'])
})

it('knows an event of the log by its data, since each has a name of its own', () => {
  const take = vi.fn()
  const screen = effectScope()
  screen.run(() => useTopic('Alpha', 5, 'recorded', take))
  // Its default data has no `event` field, so the listener for `recorded` passes it over.
  push('5')
  push('5', 'server.started', { id: 3, event: 'server.started' })
  expect(take).toHaveBeenCalledExactlyOnceWith({ id: 3, event: 'server.started' })
  screen.stop()
})

it('subscribes again once a lost connection is back', async () => {
  record.isAuthenticated = false
  const { leave } = open()
  await settle()
  expect(sent).toEqual([])
  // The watcher runs synchronously, so each flip counts: true subscribes, false clears what the
  // agent was told, true subscribes again.
  for (const isAuthenticated of [true, false, true]) record.isAuthenticated = isAuthenticated
  expect(sent).toEqual(['subscribe 5', 'subscribe 5'])
  leave()
})
