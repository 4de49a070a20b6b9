import type { Answer } from '@/core/protocol/envelope'

export interface CommandResult {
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
  const hasRun = reply.status === 'ok' ? !!reply.parameters : exit_code !== undefined
  if (hasRun) return { status: 'completed', output: stdout ?? '', error: stderr ?? '', exitCode: exit_code }
  return { status: 'error', output: '', error: whyNot(reply) }
}

function whyNot(reply: Answer<'system_command'>) {
  if (reply.status === 'ok' || reply.error === 'expired') return 'No RPC response received'
  if (reply.error === 'unsent') return `RPC Error: ${reply.details || 'Command execution failed'}`
  return [reply.error, reply.details].filter(Boolean).join(': ') || 'Command execution failed'
}
