import { beforeAll, expect, it } from 'vitest'
import type { AgentReply } from '../protocol/envelope'
import { loadTranslations } from '../texts/texts'
import { answerOf } from './askAgent'
import { reasonOf } from './reasonOf'

beforeAll(() => loadTranslations('en'))

it.each<[AgentReply, string]>([
  [{ error: 'unsent', details: '[host] WebSocket is not connected' }, 'The agent is not connected.'],
  [{ error: 'expired' }, 'The agent did not answer in time.'],
  [{ error: 'server-locked', details: 'Held by process 812' }, '[server-locked] Held by process 812'],
  [{ error: 'server-locked' }, '[server-locked]'],
  [{ parameters: { error: 'no-space', details: 'Disk full' } }, '[no-space] Disk full'],
  [{ error: 'steam-error', parameters: { message: 'Wrong code' } }, '[steam-error] Wrong code'],
  [
    { error: 'config-error', parameters: { error: 'Line 3: expected =' } },
    '[config-error] Line 3: expected =',
  ],
  [
    { error: 'config-error', details: 'Not saved', parameters: { error: 'Line 3 is empty' } },
    '[config-error] Line 3 is empty. Not saved',
  ],
  [{ error: '磁盘已满' }, '磁盘已满'],
  [{ error: 'Access is denied', details: 'Access is denied' }, 'Access is denied'],
  [{ error: 7 as never, details: null as never, parameters: null }, 'The agent gave no reason.'],
])('a reply %j reads "%s"', (reply, text) => {
  const answer = answerOf<'server_start'>({ status: 'error', ...reply })
  expect(answer.status === 'error' && reasonOf(answer)).toBe(text)
})

it('counts null as missing, but not where it is a value or names a file', () => {
  const game = { notifications: { shutdown: null } }
  const universe_status = { 'steam:indexer': null }
  const listings = { filetree: { a: null }, files: { b: null }, tree: { c: null } }
  const reply = {
    status: 'ok',
    system: { cpu: null, memory: 1 },
    servers: [{ id: 'a', environment: null, game }],
    universe_status,
    parameters: { count: null, content: { seed: null }, mods: [{ name: null }], ...listings },
  }
  expect(answerOf<'servers'>(reply as AgentReply)).toStrictEqual({
    status: 'ok',
    system: { memory: 1 },
    servers: [{ id: 'a', game }],
    universe_status,
    parameters: { content: { seed: null }, mods: [{}], ...listings },
  })
})
