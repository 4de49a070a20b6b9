/*
 * Turns an agent's reply to a system command into what can be shown: the command's own output if
 * it ran, else the reason why it didn't.
 */
import { reasonOf } from '@/core/asking/reasonOf'
import type { Answer } from '@/core/protocol/envelope'
import { translate } from '@/core/texts/texts'

export interface CommandResult {
  /**
   * `commandResult` returns only the last two.
   */
  status: 'executing' | 'completed' | 'error'
  output: string
  error: string
  exitCode?: number
}

/** A command that ran is completed, whatever it printed and however it ended. */
export function commandResult(reply: Answer<'system_command'>): CommandResult {
  const { stdout, stderr, exit_code } = (reply.parameters ?? {}) as {
    stdout?: string
    stderr?: string
    exit_code?: number
  }
  // Compared with undefined because an exit code of 0 also proves that the command ran.
  const hasRun = reply.status === 'ok' ? !!reply.parameters : exit_code !== undefined
  if (hasRun) return { status: 'completed', output: stdout ?? '', error: stderr ?? '', exitCode: exit_code }
  return { status: 'error', output: '', error: whyNot(reply) }
}

const whyNot = (reply: Answer<'system_command'>) =>
  reply.status === 'ok' ? translate('errors.invalid_response') : reasonOf(reply)
