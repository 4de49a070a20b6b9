import { expect, it } from 'vitest'
import type { ServerRecord } from '@/core/protocol/servers'
import { seemsStuck } from './liveness'

const start = Date.parse('2026-03-03T07:00:00Z')
const server: ServerRecord = {
  title: 'dayz_pc',
  state: 'server.running',
  runtime_since: '2026-03-03 07:00:00 +0000 UTC',
  internal_state: { rcon_connected: false },
}

it.each<[boolean, string, ServerRecord, number, boolean]>([
  [false, 'before its time', {}, 179, false],
  [true, 'after its time', {}, 180, false],
  [false, 'of the experimental game, which takes longer', { title: 'dayz_experimental_pc' }, 299, false],
  [false, 'with a remote console', { internal_state: { rcon_connected: true } }, 999, false],
  [false, 'with players', {}, 999, true],
  [false, 'that is down', { state: 'server.stopped' }, 999, false],
  [false, 'of a game that is not watched', { title: 'rust_pc' }, 999, false],
  [false, 'without a start', { runtime_since: '' }, 999, false],
])('%s for a server %s', (isStuck, _, change, seconds, hasFigures) => {
  expect(seemsStuck({ ...server, ...change }, hasFigures, start + seconds * 1000)).toBe(isStuck)
})
