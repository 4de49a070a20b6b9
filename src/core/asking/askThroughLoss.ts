import { getConnection, isSignedIn } from '../connections/registry'
import type { AgentAction, Answer, Sent } from '../protocol/envelope'
import { askAgent } from './askAgent'
import { isRefused } from './isRefused'
import { until } from './until'

type Request<Action extends AgentAction> = [
  agent: string,
  action: Action,
  parameters: Sent<Action>,
  timeoutMs?: number,
  /** How long the agent may be away; for ever, if that isn't said. */
  absenceMs?: number,
]

/**
 * `askAgent` for work that must go on when the connection is lost: it waits until the agent is signed in again and asks
 * once more. `wasRepeated` then says that the agent may have done it already.
 */
export async function askThroughLoss<Action extends AgentAction>(
  ...request: Request<Action>
): Promise<Answer<Action> & { wasRepeated: boolean }> {
  for (let wasRepeated = false; ; wasRepeated = true) {
    const reply = await askOnce(...request)
    if (reply !== 'lost') return { ...reply, wasRepeated }
  }
}

/** The same for what must not be asked twice: "lost" when the answer went down with the connection. */
export async function askOnce<Action extends AgentAction>(
  ...[agent, action, parameters, timeoutMs, absenceMs]: Request<Action>
): Promise<Answer<Action> | 'lost'> {
  for (;;) {
    const isBack = await until(() => isSignedIn(agent) || !getConnection(agent), undefined, absenceMs)
    if (!isBack) return { status: 'error', error: 'unsent', details: '' }
    const socket = getConnection(agent)?.websocket
    const isLost = () => !isSignedIn(agent) || getConnection(agent)?.websocket !== socket
    const left = new AbortController()
    const lost = until(isLost, left.signal)
    const reply = await Promise.race([
      (askAgent as (...question: unknown[]) => Promise<Answer<Action>>)(agent, action, parameters, timeoutMs),
      lost.then(() => undefined),
    ])
    const hasAnswer = reply && (reply.status === 'ok' || !isLost() || isRefused(reply))
    left.abort()
    // An agent that was removed never comes back.
    if (reply && (hasAnswer || !getConnection(agent))) return reply
    if (reply?.status !== 'error' || reply.error !== 'unsent') return 'lost'
  }
}
