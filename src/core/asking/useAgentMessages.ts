import { onScopeDispose, toValue, type MaybeRefOrGetter } from 'vue'
import { wsBus, type AgentData } from '../connections/wsBus'
import type { AgentMessages } from '../protocol/actions'
import type { AgentAction, AgentReply, Success } from '../protocol/envelope'

/** The messages that an agent sends of its own accord, and its answers, by their `action`. */
type MessageOf<Action> = Action extends keyof AgentMessages
  ? AgentReply & AgentMessages[Action]
  : Action extends AgentAction
    ? AgentReply & Partial<Success<Action>>
    : never

/**
 * Hears every message of one kind from an agent while the component lives, answers to other screens included. The
 * agent can change.
 */
export function useAgentMessages<Action extends keyof AgentMessages | AgentAction>(
  agent: MaybeRefOrGetter<string | null | undefined>,
  action: Action,
  take: (message: MessageOf<Action>) => void,
) {
  function hear(message: AgentData) {
    if (message.data.action === action && message.agent === toValue(agent)) {
      take(message.data as MessageOf<Action>)
    }
  }
  wsBus.on('data', hear)
  onScopeDispose(() => wsBus.off('data', hear))
}
