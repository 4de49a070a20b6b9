import { expect, it } from 'vitest'
import type { Answer } from '@/core/protocol/envelope'
import { interpretSteamReply } from './steamReply'

type Output = Record<string, unknown> | string
const expired = { username: 'a', reason: 'expired' }

it.each<[string, 'ok' | 'error', Output, object | undefined]>([
  [
    'an account that is ready',
    'ok',
    { ready: true, username: 7 },
    { state: 'ready', account: { username: '7' } },
  ],
  [
    'a question that comes as an error',
    'error',
    { needs: 'email_code' },
    { state: 'challenge', needs: 'email_code' },
  ],
  ['a login without its password', 'error', { needs: 'authorize' }, { state: 'reauth' }],
  ['one expired login', 'ok', { accounts: [expired] }, { state: 'reauth' }],
  ['two expired logins', 'ok', { accounts: [expired, expired] }, { state: 'signedOut' }],
  [
    'a list with a question',
    'ok',
    { accounts: [expired, { needs: 'device_code' }] },
    { needs: 'device_code' },
  ],
  ['a message', 'error', 'Invalid password', undefined],
  ['an account that is ready in a refusal', 'error', { ready: true }, undefined],
])('reads %s', (_, status, output, outcome) => {
  const reply = { status, error: 'steam', details: '', parameters: { output } } as Answer<'steam_status'>
  const found = interpretSteamReply(reply)
  if (outcome) expect(found).toMatchObject(outcome)
  else expect(found).toBeUndefined()
})
