import { reactive, watch } from 'vue'
import { askAgent } from '@/core/askAgent'
import { probeAgentStatus } from '@/core/connections/probes'
import { websocketStore, type AgentConnection, type ReachabilityReason } from '@/core/connections/registry'
import { usePolling } from '@/core/usePolling'
import { supportsStatistics } from './agentVersion'

const STATUS_EVERY_MS = 5_000
const STATISTICS_EVERY_MS = 30_000

/** What a reachable agent disproves. That it refused a sign-in stands. */
const DISPROVED: (ReachabilityReason | undefined)[] = ['timeout', 'network', 'tls', 'not_agent']

/** Keeps looking whether the agents can be reached. How available they are, the connections know themselves. */
export function useStatusProbes() {
  usePolling(() => Promise.all([...websocketStore.connections.values()].map(probeStatus)), STATUS_EVERY_MS)
}

async function probeStatus(connection: AgentConnection) {
  const { ok, reason, payload } = await probeAgentStatus(connection.statusURL)
  if (ok) {
    connection.agentStatus = payload
    if (!connection.authProbeFailed && DISPROVED.includes(connection.reachabilityReason))
      connection.reachabilityReason = undefined
  } else if (!connection.isConnected) {
    connection.reachabilityReason = reason
  }
}

export interface ServerCount {
  running?: number
  total?: number
}

/** How many servers run on each agent, by its label. */
export function useServerCounts() {
  const counts = reactive(new Map<string, ServerCount>())

  async function countServers({ name }: AgentConnection) {
    const reply = await askAgent(name, 'agent_statistics')
    const servers = reply.status === 'ok' ? reply.parameters?.statistics?.servers : undefined
    if (servers) counts.set(name, servers)
  }

  const answering = () => [...websocketStore.connections.values()].filter(canCount)

  usePolling(() => Promise.all(answering().map(countServers)), STATISTICS_EVERY_MS)
  // An agent that has just signed in needn't wait for the next round.
  watch(answering, (now, before) => now.filter(agent => !before.includes(agent)).forEach(countServers))

  return counts
}

const canCount = ({ isConnected, isAuthenticated, systemInfo }: AgentConnection) =>
  isConnected && isAuthenticated && supportsStatistics(systemInfo?.agent?.version)
