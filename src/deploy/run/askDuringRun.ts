import { askOnce, askThroughLoss } from '@/core/asking/askThroughLoss'
import type { AgentAction, Sent } from '@/core/protocol/envelope'

/** A run keeps its screen busy, so it doesn't wait for an agent that stays away for longer. */
export const ABSENCE_MS = 5 * 60_000

type Request<Action extends AgentAction> = [
  agent: string,
  action: Action,
  parameters: Sent<Action>,
  timeoutMs?: number,
]

export const askDuringRun = <Action extends AgentAction>(
  ...[agent, action, parameters, timeoutMs]: Request<Action>
) => askThroughLoss(agent, action, parameters, timeoutMs, ABSENCE_MS).then(inWordsOfRuns)

export const askOnceDuringRun = <Action extends AgentAction>(
  ...[agent, action, parameters, timeoutMs]: Request<Action>
) =>
  askOnce(agent, action, parameters, timeoutMs, ABSENCE_MS).then(reply =>
    reply === 'lost' ? reply : inWordsOfRuns(reply),
  )

/** A run says by itself what an answer that never came means for the server. */
function inWordsOfRuns<Reply extends { status: string }>(reply: Reply): Reply {
  return { ...reply, mayBeDone: undefined }
}
