/*
 * Runs the health checks against a mocked agent and pins the limits at which each issue appears.
 * Every request ends in the mock of `askAgent`, which records it in `asked` and answers from
 * `answers` by action name. Both are reset before each test, so a test replaces just the reply it
 * is about.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ServerRecord } from '@/core/protocol/servers'
import { checkServerHealth } from './serverHealth'

const NOW = Date.parse('2026-03-03T12:00:00Z')
/**
 * In seconds, as events carry their date, while `NOW` is in milliseconds.
 */
const minutesAgo = (minutes: number) => NOW / 1_000 - minutes * 60
const starts = (count: number, minutes = 30) =>
  Array.from({ length: count }, () => ({ event: 'server.started', date: minutesAgo(minutes) }))

let answers: Record<string, object>
const asked: unknown[] = []
// Both variables are read when a request is made, not when the mock is set up, so a test may swap
// an answer beforehand.
vi.mock('@/core/asking/askAgent', () => ({
  askAgent: async (_agent: string, action: string, parameters: object) => {
    asked.push({ action, ...parameters })
    return answers[action]
  },
}))

const upFor = (seconds: number): ServerRecord => ({
  runtime_since: new Date(NOW - seconds * 1_000).toISOString(),
  internal_state: { rcon_enabled: true, rcon_connected: false },
})
const check = (record: ServerRecord) => checkServerHealth('Alpha', 'dayz', record, NOW)
const found = async (record: ServerRecord) => (await check(record)).map(({ type }) => type)

beforeEach(() => {
  asked.length = 0
  answers = {
    server_a2s: { status: 'error', error: 'expired' },
    query_server_events: { status: 'ok', parameters: { events: [] } },
    server_filetree: { status: 'ok', parameters: { filetree: {} } },
  }
})

// The limits are 60 s for A2S and 120 s for RCON, so 90 s lies between them and 121 s is past
// both.
it.each([
  [50, []],
  [90, ['a2s_failure']],
  [121, ['a2s_failure', 'rcon_failure']],
])('a game that is up for %d s and silent has the issues %j', async (seconds, types) => {
  expect(await found(upFor(seconds))).toEqual(types)
})

it.each([
  ['5 starts', starts(5), []],
  ['6 starts', starts(6), ['rapid_restarts']],
  ['one of 6 starts too long ago', [...starts(5), ...starts(1, 121)], []],
  ['6 stops', starts(6).map(({ date }) => ({ event: 'server.stopped', date })), []],
])('%s count as %s', async (_, events, types) => {
  answers.query_server_events = { status: 'ok', parameters: { events } }
  // An uptime of 0 skips the A2S and RCON checks, which leaves the restarts alone to be found.
  expect(await found(upFor(0))).toEqual(types)
  expect(asked).toContainEqual({
    action: 'query_server_events',
    server: 'dayz',
    start_date: '2026-03-03',
    end_date: '2026-03-03',
  })
})

it('names the crash dumps of a server', async () => {
  // Only the first entry counts: the second is a folder despite its ending, the third has another
  // ending.
  const filetree = { 'profiles/crash.MDMP': 1, 'profiles/old.mdmp': {}, 'profiles/script.log': 1 }
  answers.server_filetree = { status: 'ok', parameters: { filetree } }
  const [issue] = await check(upFor(0))
  expect(issue?.details).toBe('1 crash dump file(s) found in profiles directory: crash.MDMP')
})
