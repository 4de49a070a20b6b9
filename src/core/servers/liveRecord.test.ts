import { expect, it } from 'vitest'
import { newsOf, withPushedLoad } from './liveRecord'

it.each([
  ['a sample without its own id', 'server.metrics', { id: 4711, cpu_usage: 5 }, { cpu_usage: 5 }],
  ['a state', 'server.state', { state: 'server.stopped' }, { state: 'server.stopped' }],
  ['players alone', 'server.players', { a2s: { players: 3 } }, { a2s: { players: 3 } }],
  ['nothing from an event of the log', 'server.started', { id: 3, event: 'server.started' }, undefined],
  ['nothing from a text', 'rcon.message', 'state', undefined],
])('takes %s', (_, event, data, news) => {
  expect(newsOf({ topic: 'a', event, data })).toEqual(news)
})

const before = { state: 'server.running', cpu_usage: 50, memory_usage: 20 } as const
it.each([
  ['8 s later', { state: 'server.running', cpu_usage: 1 } as const, 8_000, [1, 20]],
  ['before that', { state: 'server.running', cpu_usage: 1, memory_usage: 1 } as const, 7_900, [50, 20]],
  ['of another state', { state: 'server.stopped', cpu_usage: 0 } as const, 100, [0, undefined]],
])('a poll %s than a pushed load', (_, polled, later, load) => {
  const { cpu_usage, memory_usage } = withPushedLoad(polled, before, 1_000, 1_000 + later)
  expect([cpu_usage, memory_usage]).toEqual(load)
})
