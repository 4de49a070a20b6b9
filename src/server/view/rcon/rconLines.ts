import { getTitleFamily } from '@/core/titles/titles'
import type { ConsoleLine } from '@/frame/widgets/consoleLine'

/** What the game said, what the operator typed, and why it wasn't sent. */
export type RconChannel = 'rcon' | 'stdin' | 'error'

const looks = {
  rcon: { channel: 'response' },
  stdin: { channel: 'stdin' },
  error: { channel: 'stdout', logLevel: 'error' },
} satisfies Record<RconChannel, Omit<ConsoleLine, 'message'>>

/** Every line of a message has a row of its own. */
export const rconLines = (channel: RconChannel, message: string): ConsoleLine[] =>
  message.split(/\r?\n/).map(line => ({ message: line, ...looks[channel] }))

/** The text of a pushed message; Rust wraps it in JSON. None when there is nothing to show. */
export function rconText(title: string | undefined, data: unknown): string | undefined {
  const text = typeof data === 'string' ? data : ''
  if (getTitleFamily(title) !== 'rust') return text
  try {
    const { Message } = JSON.parse(text) as { Message?: unknown }
    return String(Message ?? '')
  } catch {
    return undefined
  }
}
