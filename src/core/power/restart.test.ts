import { expect, it } from 'vitest'
import type { ServerRecord, ServerState } from '../protocol/servers'
import { followRestart } from './restart'

const record = (state: ServerState, action?: string, runtime_since?: string): ServerRecord => ({
  state,
  runtime_since,
  internal_state: { busy: action !== undefined, action },
})
const restarting = 'server_restart'

it.each<[string, [seconds: number, ServerRecord][], string[]]>([
  [
    'that takes its time',
    [
      [0, record('server.running')],
      [1, record('server.running', restarting)],
      [9, record('server.stopped', restarting)],
      [10, record('server.stopped')], // between the two halves the agent is idle
      [10, record('server.start')],
      [15, record('server.running')],
    ],
    ['waiting', 'waiting', 'waiting', 'waiting', 'starting', 'up'],
  ],
  [
    'that was over before anybody looked',
    [
      [1, record('server.running')],
      [5, record('server.running')],
    ],
    ['waiting', 'up'],
  ],
  [
    'that the agent gave up',
    [
      [3, record('server.stopped', restarting)],
      [4, record('server.stopped')],
      [9, record('server.stopped')],
    ],
    ['waiting', 'waiting', 'failed'],
  ],
  [
    'during which a scheduled task takes the server',
    [
      [3, record('server.stopped', restarting)],
      [4, record('server.stopped', 'server_backup')],
      [60, record('server.stopped', 'server_backup')],
      [61, record('server.stopped')],
      [62, record('server.start')],
    ],
    ['waiting', 'waiting', 'waiting', 'waiting', 'starting'],
  ],
  ['after which the server crashed', [[4, record('server.crashed')]], ['failed']],
  [
    'before which the game crashed by itself',
    [
      [3, record('server.crashed', restarting)],
      [9, record('server.stopped', restarting)],
      [10, record('server.start')],
      [15, record('server.running')],
    ],
    ['waiting', 'waiting', 'starting', 'up'],
  ],
  [
    'that somebody called off',
    [
      [1, record('server.running', restarting, 'before')],
      [9, record('server.running', undefined, 'before')],
    ],
    ['waiting', 'called off'],
  ],
  [
    'that nobody saw, but for the new run',
    [
      [1, record('server.running', restarting, 'before')],
      [40, record('server.running', undefined, 'after')],
    ],
    ['waiting', 'up'],
  ],
  [
    'that the agent has forgotten',
    [
      [6, record('server.running', undefined, 'before')],
      [21, record('server.running', undefined, 'before')],
    ],
    ['waiting', 'failed'],
  ],
])('follows a restart %s', (_, records, states) => {
  const follow = followRestart(0, 'before')
  expect(records.map(([seconds, record]) => follow(record, seconds * 1_000))).toEqual(states)
})
