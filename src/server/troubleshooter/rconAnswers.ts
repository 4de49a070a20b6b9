import type { RconLogEntry } from '@/core/protocol/serverConsole'

const COMMANDS = ['version', 'commands'] as const
type TestCommand = (typeof COMMANDS)[number]

/**
 * The answers to the test commands. A console doesn't say what it answers, so an answer belongs to the command before
 * it; a command that follows another one at once has taken its turn.
 */
export function findRconAnswers(log: readonly RconLogEntry[]): { command: TestCommand; answer: string }[] {
  const answers: { command: TestCommand; answer: string }[] = []
  let pending: TestCommand | undefined
  for (const { direction, payload = '' } of log) {
    if (pending && direction !== 'in') answers.push({ command: pending, answer: payload })
    pending = pending ? undefined : COMMANDS.find(command => direction === 'in' && command === payload)
  }
  return answers
}

export const countLines = (text: string) => text.split('\n').length - 1
