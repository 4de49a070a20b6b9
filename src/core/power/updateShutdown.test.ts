import { expect, it } from 'vitest'
import type { ServerRecord } from '../protocol/servers'
import { updateEnd, updateSchedule } from './updateShutdown'

const updating = (change: ServerRecord = {}): ServerRecord => ({
  state: 'server.running',
  internal_state: { busy: true, action: 'internal_initiate_server_update' },
  game: { notifications: { update_game: { timer: 60 }, update_mod: { timer: 300 } } },
  ...change,
})
const stop = { task_type: 'server_stop', start_time: 1_000 }
const warnings = { message: 'Restart' }

it.each<[string, ServerRecord, ReturnType<typeof updateSchedule>]>([
  ['is not told when it began', updating(), { seconds: 60 }],
  [
    'is for mods',
    updating({ internal_state: { busy: true, action: 'internal_initiate_server_update_mod' } }),
    { seconds: 300 },
  ],
  [
    'warns players in the second of two tasks',
    updating({ relevant_lrts: [stop, { ...stop, start_time: 2_000, notifications: warnings }] }),
    { seconds: 60, startedAt: 2_000 },
  ],
  ['warns nobody', updating({ relevant_lrts: [stop] }), undefined],
  ['had a stop before', updating({ relevant_lrts: [{ ...stop, completed: true }] }), { seconds: 60 }],
  ['has no warning time', updating({ game: {} }), undefined],
  ['is an ordinary stop', updating({ internal_state: { busy: true, action: 'server_stop' } }), undefined],
])('an update that %s', (_, record, schedule) => {
  expect(updateSchedule(record)).toEqual(schedule)
})

it('ends when the warning does, and is never told to last longer', () => {
  expect(updateEnd({ seconds: 60, startedAt: 1_000 }, 1_030_000)).toBe(1_060_000)
  expect(updateEnd({ seconds: 60, startedAt: 1_100 }, 1_030_000)).toBe(1_090_000)
  expect(updateEnd({ seconds: 60 }, 1_030_500)).toBe(1_090_000)
})
