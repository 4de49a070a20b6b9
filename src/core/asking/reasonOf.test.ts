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
  [{ error: 'Access is denied', details: 'Access is denied' }, 'Access is denied'],
  [{ error: 7 as never, details: null as never, parameters: null }, 'The agent gave no reason.'],
])('a reply %j reads "%s"', (reply, text) => {
  const answer = answerOf<'server_start'>({ status: 'error', ...reply })
  expect(answer.status === 'error' && reasonOf(answer)).toBe(text)
})

it('counts null where a list or figure should be as missing', () => {
  const answer = answerOf<'servers'>({ status: 'ok', servers: null, parameters: { count: null, page: 1 } })
  expect(answer).toEqual({ status: 'ok', parameters: { page: 1 } })
})
