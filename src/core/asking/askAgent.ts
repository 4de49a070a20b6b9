import { sendRequest } from '../connections/requests'
import { changesSomething, patienceMs } from '../protocol/changes'
import type { AgentAction, AgentReply, Answer, Sent, Success } from '../protocol/envelope'
import { withoutNull } from '../protocol/withoutNull'
import { joinSentences } from '../texts/sentences'
import { isPlainObject } from '../values/isPlainObject'

type Rest<Action extends AgentAction> =
  undefined extends Sent<Action>
    ? [parameters?: Sent<Action>, timeoutMs?: number]
    : [parameters: Sent<Action>, timeoutMs?: number]

/**
 * Asks an agent for an action. Never throws: a refusal, an answer that didn't come in time ("expired") and an
 * agent that is away ("unsent") are all replies with the status "error". Unless a limit is given, questions wait 10 s for
 * their answer, what changes something 30 s, and what deletes files 10 minutes.
 */
export async function askAgent<Action extends AgentAction>(
  agent: string,
  action: Action,
  ...[parameters, timeoutMs = patienceMs(action)]: Rest<Action>
): Promise<Answer<Action>> {
  try {
    const request = parameters === undefined ? { action } : { action, parameters }
    const reply = await sendRequest(agent, request, timeoutMs)
    const answer = answerOf<Action>(reply)
    // Without a status, and without a reason, it says neither yes nor no.
    const saysNothing = answer.status === 'error' && !(reply.status || answer.error || answer.details)
    const isOpen = saysNothing || (answer.status === 'error' && answer.error === 'expired')
    return isOpen && changesSomething(action) ? { ...answer, mayBeDone: true } : answer
  } catch (cause) {
    return { status: 'error', error: 'unsent', details: (cause as Error).message }
  }
}

/** Agents explain a refusal in different places: some name the reason in `parameters.error`, beside a code. */
export function answerOf<Action extends AgentAction>(reply: AgentReply): Answer<Action> {
  const found = withoutNull(reply)
  if (found.status === 'ok') return found as Success<Action>

  const more: Record<string, unknown> = isPlainObject(found.parameters) ? found.parameters : {}
  const error = firstText(found.error, more.error)
  const reason = firstText(more.error)
  const details = firstText(found.details, more.details, found.message, more.message)
  const isTold = reason === error || details.includes(reason)
  return { ...found, status: 'error', error, details: isTold ? details : joinSentences(reason, details) }
}

const firstText = (...values: unknown[]) =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? ''
