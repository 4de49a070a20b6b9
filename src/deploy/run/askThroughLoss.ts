import * as core from '@/core/asking/askThroughLoss'
import type { AgentAction, Sent } from '@/core/protocol/envelope'

/** A run covers the page, so it doesn't wait for an agent that stays away for longer. */
const ABSENCE_MS = 5 * 60_000

type Request<Action extends AgentAction> = [
  agent: string,
  action: Action,
  parameters: Sent<Action>,
  timeoutMs?: number,
]

export const askThroughLoss = <Action extends AgentAction>(
  ...[agent, action, parameters, timeoutMs]: Request<Action>
) => core.askThroughLoss(agent, action, parameters, timeoutMs, ABSENCE_MS)

export const askOnce = <Action extends AgentAction>(
  ...[agent, action, parameters, timeoutMs]: Request<Action>
) => core.askOnce(agent, action, parameters, timeoutMs, ABSENCE_MS)

export const pause = (ms: number) => new Promise<void>(done => setTimeout(done, ms))
