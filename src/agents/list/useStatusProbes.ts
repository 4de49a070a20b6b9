import { probeAgentStatus } from '@/core/connections/probes'
import { websocketStore, type AgentConnection } from '@/core/connections/registry'
import { usePolling } from '@/core/asking/usePolling'

const STATUS_EVERY_MS = 5_000

/** Keeps looking whether the agents can be reached. How available they are, the connections know themselves. */
export function useStatusProbes() {
  usePolling(() => Promise.all([...websocketStore.connections.values()].map(probeStatus)), STATUS_EVERY_MS)
}

async function probeStatus(connection: AgentConnection) {
  const { ok, reason, payload } = await probeAgentStatus(connection.statusURL)
  if (ok) {
    connection.agentStatus = payload
    // An agent that is reached, but has refused a sign-in, still shows why.
    if (!connection.isConnected) connection.reachabilityReason = connection.signInFailure
  } else if (!connection.isConnected) {
    connection.reachabilityReason = reason
  }
}
