import { isBrowserMode } from '@/core/browserMode'
import { askAgent } from '@/core/askAgent'
import { parseAgentUrl, statusUrlOf, withoutBrackets } from './addresses'
import { connectAgent } from './openConnection'
import { checkAgentAvailability } from './probes'
import {
  getConnection,
  newConnection,
  storeConnection,
  websocketStore,
  type AgentConnection,
} from './registry'
import { checkPasswordIntegrity, loadConnections } from './savedConnections'
import { signInDelayMs } from './signInPatience'

/**
 * Gives every saved agent its connection, not yet opened. When the saved agents can't be read there are none, and
 * `savedAgentsUnreadable` is set; a later call takes them in.
 */
export async function restoreConnections(): Promise<void> {
  let saved
  try {
    saved = await loadConnections()
    if (!(await checkPasswordIntegrity()).valid) {
      console.warn('[Password Integrity] Some connections have missing passwords. They may fail to connect.')
    }
  } catch {
    return // reported where the list is read
  }

  for (const { name, url, username, password, displayName, autoConnect } of saved) {
    if (getConnection(name)) continue
    const address = parseAgentUrl(url)
    if (!address.valid) {
      console.error(`[${name}] Invalid WebSocket URL:`, url)
      continue
    }
    const isHostName = address.type === 'hostname'
    storeConnection(
      newConnection({
        name,
        displayName: displayName || name,
        hostname: isHostName ? address.host : undefined,
        ip_addr: isHostName ? undefined : withoutBrackets(address.host),
        port: address.port,
        statusURL: statusUrlOf(address),
        connectionString: url,
        username,
        password,
        autoConnect: autoConnect ?? true,
      }),
    )
  }
}

/** The page's standing work on all connections. The start-up calls it once; it never ends. */
export function startUpkeep() {
  setInterval(countTraffic, 1_000)
  setInterval(askCurrentHealth, 2_500)
  setInterval(seekLostAgents, 30_000)
}

export function countTraffic() {
  for (const record of websocketStore.connections.values()) {
    const { latencies, dataReceived, dataSent, counters } = record
    const ioIn = counters.dataReceived ? dataReceived - counters.dataReceived : 0
    const ioOut = counters.dataSent ? dataSent - counters.dataSent : 0
    record.averageLatency = latencies.reduce((sum, latency) => sum + latency, 0) / latencies.length
    record.counters = { ioIn, ioOut, io: ioIn + ioOut, dataReceived, dataSent }
  }
}

/** Nothing is done with the answer here: it reaches the screens over the bus. */
export async function askCurrentHealth() {
  const agent = websocketStore.managerStore?.agent
  const record = agent ? getConnection(agent) : undefined
  if (record?.isConnected && record.isAuthenticated) await askAgent(record.name, 'request_agent_health')
}

/** Looks again for agents that were away, one after the other, and connects those that want it. */
export async function seekLostAgents() {
  for (const record of websocketStore.connections.values()) {
    if (record.availability !== 'error' && record.availability !== 'unavailable') continue
    const isBack = await checkAgentAvailability(record.name)
    if (isBack && mayAutoConnect(record)) setTimeout(connectAgent, 200, record.name)
  }
}

const mayAutoConnect = ({ name, autoConnect, isConnected, authProbeFailed }: AgentConnection) =>
  autoConnect === true && !isBrowserMode() && !isConnected && !authProbeFailed && signInDelayMs(name) === 0
