/*
 * Checks from which second on a running server counts as stuck, and what rules that out. Each row
 * lays its change over the same server and moves the clock on from one fixed start.
 */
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

it.each<[boolean, string, ServerRecord, number, boolean, number?]>([
  [false, 'before its time', {}, 179, false],
  [true, 'after its time', {}, 180, false],
  [false, 'of the experimental game, which takes longer', { title: 'dayz_experimental_pc' }, 299, false],
  [false, 'with a remote console', { internal_state: { rcon_connected: true } }, 999, false],
  [false, 'with players', {}, 999, true],
  [false, 'that is down', { state: 'server.stopped' }, 999, false],
  [false, 'of a game that is not watched', { title: 'rust_pc' }, 999, false],
  [false, 'without a start', { runtime_since: '' }, 999, false],
  [false, 'that was seen to start later than its host says', {}, 359, false, 180],
  [true, 'that was seen to start before its last one', {}, 180, false, -999],
])('%s for a server %s', (isStuck, _, change, seconds, hasFigures, seenAfter = -Infinity) => {
  // Both times count from `start`. In the row with 359 and 180, the server has run for 359 - 180 =
  // 179 seconds since it was seen to start, one short of the 180 that suffice above.
  const now = start + seconds * 1000
  const seenAt = start + seenAfter * 1000
  expect(seemsStuck({ ...server, ...change }, hasFigures, now, seenAt)).toBe(isStuck)
})
