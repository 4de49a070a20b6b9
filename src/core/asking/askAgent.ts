import { sendRequest } from '../connections/requests'
import type { AgentAction, Answer, Failure, Sent, Success } from '../protocol/envelope'

type Rest<Action extends AgentAction> =
  undefined extends Sent<Action>
    ? [parameters?: Sent<Action>, timeoutMs?: number]
    : [parameters: Sent<Action>, timeoutMs?: number]

/**
 * Asks an agent for an action. Never throws: a refusal, an answer that didn't come in time ("expired") and an
 * agent that is away ("unsent") are all replies with the status "error".
 */
export async function askAgent<Action extends AgentAction>(
  agent: string,
  action: Action,
  ...[parameters, timeoutMs]: Rest<Action>
): Promise<Answer<Action>> {
  try {
    const request = parameters === undefined ? { action } : { action, parameters }
    const reply = await sendRequest(agent, request, timeoutMs)
    if (reply.status === 'ok') return reply as Success<Action>
    return { ...reply, status: 'error', error: reply.error ?? '', details: reply.details ?? '' } as Failure
  } catch (cause) {
    return { status: 'error', error: 'unsent', details: (cause as Error).message }
  }
}
