import type { HostMessages, PageMessages, Requests } from '@/bridge/channels'
import type { DiskFile } from './shell/diskFile'
import type { Shell, ShellWindow } from './shell/shell'

/** A file reaches the page from the disk. */
type Given<Reply> = Reply extends File ? DiskFile : Reply

type Answer<Channel extends (...args: never[]) => unknown> = (
  from: ShellWindow,
  ...args: Parameters<Channel>
) => Given<ReturnType<Channel>> | Promise<Given<ReturnType<Channel>>>

/** One function for each channel that the page may use. */
export type Answers = {
  [C in keyof Requests]: Answer<Requests[C]>
} & {
  [C in keyof PageMessages]: Answer<PageMessages[C]>
}

export function answerChannels(shell: Shell, answers: Answers) {
  for (const [channel, answer] of Object.entries(answers)) shell.handle(channel, answer)
}

/** Sends a message to a window; without one it is dropped. */
export function tell<C extends keyof HostMessages>(
  window: ShellWindow | undefined,
  channel: C,
  payload: HostMessages[C],
) {
  window?.send(channel, payload)
}
