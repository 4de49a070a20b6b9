import { isBrowserMode } from '@/bridge/browserMode'
import { askAgent } from '../asking/askAgent'
import { createPool } from '../asking/createPool'
import { loseSocket } from './agentSocket'
import { connectAgent } from './openConnection'
import { checkAgentAvailability, probeAgentStatus } from './probes'
import { getConnection, resolveConnection, websocketStore, type AgentConnection } from './registry'
import { awaitsLongAnswer } from './requests'
import { signInDelayMs } from './signInPatience'

/** The page's standing work on all connections. The start-up calls it once; it never ends. */
export function startUpkeep() {
  setInterval(countTraffic, 1_000)
  setInterval(askCurrentHealth, 2_500)
  setInterval(() => findFrozenAgents(), 5_000)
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
  const record = resolveConnection()
  if (record?.isConnected && record.isAuthenticated) await askAgent(record.name, 'request_agent_health')
}

const SILENCE_MS = 8_000
const LAST_CHANCE_MS = 12_000
const LONG_SILENCE_MS = 60_000

/** A frozen agent keeps its socket open. Whoever has said nothing for a while is asked, and given up without an answer. */
export function findFrozenAgents(silenceMs = SILENCE_MS, lastChanceMs = LAST_CHANCE_MS) {
  for (const record of websocketStore.connections.values()) {
    const silentMs = performance.now() - record.lastHeardMs
    if (!record.isAuthenticated || silentMs <= silenceMs) continue
    if (answering.get(record) !== record.lastHeardMs) void hearAgain(record, lastChanceMs)
    else if (silentMs > LONG_SILENCE_MS) loseSocket(record, 'unanswered')
  }
}

const questioned = new WeakSet<AgentConnection>()

/**
 * Agents that are there and may be sending a long answer, with the time when they were last heard: a message is heard
 * only when all of it has come.
 */
const answering = new WeakMap<AgentConnection, number>()

async function hearAgain(record: AgentConnection, lastChanceMs: number) {
  if (questioned.has(record)) return
  questioned.add(record)
  const { websocket, lastHeardMs } = record
  const [isAnswering] = await Promise.all([
    probeAgentStatus(record.statusURL, lastChanceMs).then(({ ok }) => ok && awaitsLongAnswer(websocket)),
    askAgent(record.name, 'whoami', undefined, lastChanceMs),
  ])
  questioned.delete(record)
  if (record.websocket !== websocket || !record.isConnected || record.lastHeardMs !== lastHeardMs) return
  if (isAnswering) answering.set(record, lastHeardMs)
  else loseSocket(record, 'unanswered')
}

const inPool = createPool(4)
let isSeeking = false

/** Looks again for agents that were away, and connects those that want it. A silent host takes 5 s. */
export async function seekLostAgents() {
  if (isSeeking) return
  isSeeking = true
  const agents = [...websocketStore.connections.keys()]
  await Promise.all(agents.map(name => inPool(() => seekAgent(name)))).finally(() => (isSeeking = false))
}

async function seekAgent(name: string) {
  const record = getConnection(name)
  if (!record) return
  const isLost = record.availability === 'error' || record.availability === 'unavailable'
  // One that is there may wait only because it wasn't to connect by itself until another manager decided so.
  const isThere = isLost ? await checkAgentAvailability(name) : record.availability === 'available'
  if (isThere && mayAutoConnect(record)) setTimeout(connectAgent, 200, name)
}

const mayAutoConnect = ({ name, autoConnect, isConnected, signInFailure }: AgentConnection) =>
  autoConnect === true && !isBrowserMode() && !isConnected && !signInFailure && signInDelayMs(name) === 0
