import { watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { waitUntilReady } from '@/core/connections/openConnection'
import { getConnection } from '@/core/connections/registry'
import type { AgentAction, Answer, Sent } from '@/core/protocol/envelope'
import { failure } from './failures'

/** A connection that is gone for longer is no short loss. */
const ABSENCE_MS = 5 * 60_000
const RETRY_MS = 500

export const pause = (ms: number) => new Promise<void>(done => setTimeout(done, ms))

/** Waits for an agent that is away for a moment, then asks; "lost" when the answer went down with the connection. */
export async function askOnce<Action extends AgentAction>(
  agent: string,
  action: Action,
  parameters: NonNullable<Sent<Action>>,
  timeoutMs?: number,
): Promise<Answer<Action> | 'lost'> {
  const ask = askAgent as (...request: unknown[]) => Promise<Answer<Action>>
  for (;;) {
    try {
      await waitUntilReady(agent, ABSENCE_MS)
    } catch (cause) {
      return failure('unsent', (cause as Error).message)
    }
    const loss = connectionLoss(agent)
    const reply = await Promise.race([ask(agent, action, parameters, timeoutMs), loss.promise])
    loss.stop()
    const isUnsent = reply !== 'lost' && reply.status === 'error' && reply.error === 'unsent'
    if (!isUnsent) return reply
    await pause(RETRY_MS)
  }
}

/** For what may be asked twice: a lost connection only delays the answer. */
export async function askThroughLoss<Action extends AgentAction>(
  ...request: Parameters<typeof askOnce<Action>>
): Promise<Answer<Action>> {
  for (;;) {
    const reply = await askOnce(...request)
    if (reply !== 'lost') return reply
    await pause(RETRY_MS)
  }
}

function connectionLoss(agent: string) {
  let stop = () => {}
  const promise = new Promise<'lost'>(resolve => {
    const isAway = () => !getConnection(agent)?.isAuthenticated
    stop = watch(isAway, away => away && resolve('lost'), { flush: 'sync' })
  })
  return { promise, stop }
}
