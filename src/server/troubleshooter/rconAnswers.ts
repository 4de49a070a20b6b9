import type { RconLogEntry } from '@/core/protocol/serverConsole'

const COMMANDS = ['version', 'commands'] as const
type TestCommand = (typeof COMMANDS)[number]

/**
 * The answers to the test commands. `first` is the one that was sent first: what stands before it is older. A console
 * doesn't say what it answers, so an answer belongs to the command before it; a command that follows another one at
 * once has taken its turn.
 */
export function findRconAnswers(
  log: readonly RconLogEntry[],
  first: TestCommand = 'version',
): { command: TestCommand; answer: string }[] {
  const start = log.findLastIndex(({ direction, payload }) => direction === 'in' && payload === first)
  const answers: { command: TestCommand; answer: string }[] = []
  let pending: TestCommand | undefined
  for (const { direction, payload = '' } of log.slice(Math.max(start, 0))) {
    if (pending && direction !== 'in') answers.push({ command: pending, answer: payload })
    pending = pending ? undefined : COMMANDS.find(command => direction === 'in' && command === payload)
  }
  return answers
}

export const countLines = (text: string) => text.split('\n').length - 1
