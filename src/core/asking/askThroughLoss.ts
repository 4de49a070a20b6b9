import { getConnection } from '../connections/registry'
import type { AgentAction, Answer, Sent } from '../protocol/envelope'
import { askAgent } from './askAgent'
import { until } from './until'

/**
 * `askAgent` for work that must go on when the connection is lost: it waits until the agent is signed in again and asks
 * once more. `wasRepeated` then says that the agent may have done it already.
 */
export async function askThroughLoss<Action extends AgentAction>(
  agent: string,
  action: Action,
  parameters: Sent<Action>,
  timeoutMs?: number,
): Promise<Answer<Action> & { wasRepeated: boolean }> {
  const isSignedIn = () => getConnection(agent)?.isAuthenticated
  for (let wasRepeated = false; ; wasRepeated = true) {
    await until(() => isSignedIn() || !getConnection(agent))
    const socket = getConnection(agent)?.websocket
    const isLost = () => !isSignedIn() || getConnection(agent)?.websocket !== socket
    const left = new AbortController()
    const lost = until(isLost, left.signal)
    const reply = await Promise.race([
      (askAgent as (...question: unknown[]) => Promise<Answer<Action>>)(agent, action, parameters, timeoutMs),
      lost.then(() => undefined),
    ])
    const hasAnswer = reply && (reply.status === 'ok' || !isLost() || !isOwnError(reply.error))
    left.abort()
    // An agent that was removed never comes back.
    if (reply && (hasAnswer || !getConnection(agent))) return { ...reply, wasRepeated }
  }
}

/** Not said by the agent. */
const isOwnError = (error: string) => error === 'unsent' || error === 'expired'
