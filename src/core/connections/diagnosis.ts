import type { TextKey } from '../texts/keys'
import { isRefusal, type AgentConnection, type ReachabilityReason } from './registry'

const REACHABILITY_TEXTS: Record<ReachabilityReason, TextKey> = {
  timeout: 'agents.reachability.timeout',
  network: 'agents.reachability.network',
  tls: 'agents.reachability.tls',
  key_changed: 'agents.reachability.key_changed',
  not_agent: 'agents.reachability.not_agent',
  session_rejected: 'agents.reachability.session_rejected',
  temporarily_blocked: 'agents.reachability.temporarily_blocked',
  unanswered: 'agents.reachability.unanswered',
  unreadable: 'agents.reachability.unreadable',
  hung_up: 'agents.reachability.hung_up',
  keyring_locked: 'agents.reachability.keyring_locked',
  password_missing: 'agents.reachability.password_missing',
}

export const isSigningIn = ({ isConnected, isAuthenticated }: AgentConnection) =>
  isConnected && !isAuthenticated

type ShownState = AgentConnection['availability'] | 'rejected'

/** Whether an agent can be used, in one word. A refused sign-in stands until one works. */
export function shownStateOf({ availability, isAuthenticated, signInFailure }: AgentConnection): ShownState {
  if (isAuthenticated) return 'connected'
  return isRefusal(signInFailure) ? 'rejected' : availability
}

/** What keeps the operator from using an agent, as far as it is known. */
export function agentDiagnosisKey(connection: AgentConnection | undefined): TextKey | undefined {
  if (!connection) return undefined
  return isComing(connection) ? 'agents.authentication_error.signing_in' : absenceKey(connection)
}

/** While a sign-in is tried again, the reason why the last one failed stands. */
const isComing = (connection: AgentConnection) => isSigningIn(connection) && !connection.signInFailure

/** Why an agent isn't connected. Nothing until that is known, and none while it is signing in. */
export const absenceKey = (connection: AgentConnection): TextKey | undefined =>
  connection.reachabilityReason && !isComing(connection)
    ? REACHABILITY_TEXTS[connection.reachabilityReason]
    : undefined

const FOR_OPERATOR: readonly (ReachabilityReason | undefined)[] = [
  'session_rejected',
  'password_missing',
  'keyring_locked',
  'key_changed',
  'tls',
]

/** The same where no waiting helps, only the operator. */
export const operatorTaskKey = (connection: AgentConnection): TextKey | undefined =>
  FOR_OPERATOR.includes(connection.reachabilityReason) ? absenceKey(connection) : undefined
