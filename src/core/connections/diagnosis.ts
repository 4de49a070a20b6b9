import type { TextKey } from '../texts/keys'
import type { AgentConnection, ReachabilityReason } from './registry'

const REACHABILITY_TEXTS: Record<ReachabilityReason, TextKey> = {
  timeout: 'agents.reachability.timeout',
  network: 'agents.reachability.network',
  tls: 'agents.reachability.tls',
  not_agent: 'agents.reachability.not_agent',
  session_rejected: 'agents.reachability.session_rejected',
  temporarily_blocked: 'agents.reachability.temporarily_blocked',
}

export const isSigningIn = ({ isConnected, isAuthenticated }: AgentConnection) =>
  isConnected && !isAuthenticated

/** What keeps the operator from using an agent, as far as it is known. */
export function agentDiagnosisKey(connection: AgentConnection | undefined): TextKey | undefined {
  if (!connection) return undefined
  if (isSigningIn(connection)) return 'agents.authentication_error.signing_in'
  return connection.reachabilityReason && REACHABILITY_TEXTS[connection.reachabilityReason]
}
