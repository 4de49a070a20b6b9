import { reactive, watch } from 'vue'
import { isVersionBelow } from '../access/versions'
import { askAgent } from '../asking/askAgent'
import { usePolling } from '../asking/usePolling'
import { websocketStore, type AgentConnection } from './registry'

const EVERY_MS = 30_000
const STATISTICS_SINCE = '1.1.24'

export interface ServerCount {
  running?: number
  total?: number
}

/** What each agent said last, by its label, so that the next screen has it at once. */
const counts = reactive(new Map<string, ServerCount>())

/** How many servers run on each agent, by its label. Agents are asked while a screen shows it. */
export function useServerCounts(): ReadonlyMap<string, ServerCount> {
  const answering = () => [...websocketStore.connections.values()].filter(canCount)

  usePolling(() => Promise.all(answering().map(countServers)), EVERY_MS)
  // An agent that has just signed in needn't wait for the next round.
  watch(answering, (now, before) => now.filter(agent => !before.includes(agent)).forEach(countServers))

  return counts
}

async function countServers({ name }: AgentConnection) {
  const reply = await askAgent(name, 'agent_statistics')
  const servers = reply.status === 'ok' ? reply.parameters?.statistics?.servers : undefined
  if (servers) counts.set(name, servers)
}

const canCount = ({ isConnected, isAuthenticated, systemInfo }: AgentConnection) =>
  isConnected && isAuthenticated && supportsStatistics(systemInfo?.agent?.version)

export const supportsStatistics = (version: string | undefined) =>
  !!version && !isVersionBelow(version, STATISTICS_SINCE)
