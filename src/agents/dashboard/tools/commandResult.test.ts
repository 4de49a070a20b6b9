/*
 * Checks which replies count as a command that ran, and which text explains the others.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Answer } from '@/core/protocol/envelope'
import { loadTranslations } from '@/core/texts/texts'
import { commandResult } from './commandResult'

// The expected reasons are English texts, so these must be loaded before any case runs.
beforeAll(() => loadTranslations('en'))

const failure = (error: string, details = '') => ({ status: 'error', error, details }) as const

// The exit code decides for an error reply: with one the command ran, and its own stderr is shown.
// An ok reply without parameters has nothing to show and counts as failed.
it.each<[string, Answer<'system_command'>, string, string]>([
  ['ran and failed', { status: 'ok', parameters: { stderr: 'no', exit_code: 2 } }, 'completed', 'no'],
  [
    'ran, but the agent calls that an error',
    { ...failure('exit'), parameters: { stderr: 'no', exit_code: 2 } } as Answer<'system_command'>,
    'completed',
    'no',
  ],
  ['was refused', failure('permission-denied', 'Only root'), 'error', '[permission-denied] Only root'],
  ['took too long', failure('expired'), 'error', 'The agent did not answer in time.'],
  ['got an empty answer', { status: 'ok' }, 'error', 'Invalid response'],
  ['was never sent', failure('unsent', 'not connected'), 'error', 'The agent is not connected.'],
])('a command that %s', (_, reply, status, error) => {
  expect(commandResult(reply)).toMatchObject({ status, error })
})
