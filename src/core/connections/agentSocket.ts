import { isBrowserMode } from '@/core/start/browserMode'
import { parseExactJson } from '@/core/values/exactNumbers'
import type { AgentReply } from '@/core/protocol/envelope'
import type { AgentHealth, SystemInfo } from '@/core/protocol/host'
import { buildAgentSocketUrl, findSocketAddress } from './addresses'
import { healthOf, signIn, systemInfoOf } from './handshake'
import { probeAgentStatus } from './probes'
import { getConnection, websocketStore, type AgentConnection } from './registry'
import { answerRequest } from './requests'
import { canSignInWith } from './signInFault'
import { forgetRefusedSignIns, noteRefusedSignIn, signInDelayMs } from './signInPatience'
import { wsBus, type EventBus } from './wsBus'

export const findAgentSocket = (url: string) => findSocketAddress(buildAgentSocketUrl(url))

/** Opens a socket at what `findAgentSocket` found. The agent takes its sign-in from the list of subprotocols. */
export function createAgentSocket(address: string, username: string, password: string) {
  // The browser would refuse it too, but in words that quote the password and end in logs.
  if (!canSignInWith(username, password))
    throw new Error("This user name or password can't be sent to an agent")
  return new WebSocket(address, ['SMP1.0', username, password])
}

/**
 * Makes a socket the connection's own and follows its life. An earlier socket ends, and what it still says is ignored.
 */
export function wireAgentSocket(socket: WebSocket, record: AgentConnection, bus: EventBus = wsBus) {
  const agentLabel = record.name
  const isCurrent = () => record.websocket === socket && getConnection(agentLabel) === record
  let hasOpened = false

  record.websocket?.close() // two attempts may meet, such as the operator's and the one after a lost connection
  record.websocket = socket
  record.isConnecting = true
  record.isConnected = false
  record.isAuthenticated = false

  socket.addEventListener('open', () => {
    if (!isCurrent()) {
      socket.close()
      return
    }
    hasOpened = true
    record.isConnected = true
    record.availability = 'connected'
    bus.emit('connected', agentLabel)
    void signIn(record, socket)
  })

  socket.addEventListener('message', event => {
    if (isCurrent()) dispatchAgentMessage(record, event.data, bus)
  })

  socket.addEventListener('error', () => {
    if (isCurrent()) record.reachabilityReason ??= 'network'
  })

  socket.addEventListener('close', () => {
    if (!isCurrent()) return
    void judgeClose(record, hasOpened, Date.now())
    takeClose(record, bus)
  })
}

function takeClose(record: AgentConnection, bus: EventBus) {
  record.websocket = undefined
  record.isConnecting = false
  record.isConnected = false
  record.isAuthenticated = false
  record.availability = 'unavailable'
  record.installationDetails = undefined
  bus.emit('disconnected', record.name)
}

/**
 * A browser doesn't say why a socket closed or never opened. An agent that answers over HTTP must have refused the
 * sign-in; one that doesn't is away.
 */
async function judgeClose(record: AgentConnection, hadOpened: boolean, closedAt: number) {
  const { ok, reason } = await probeAgentStatus(record.statusURL)
  if (record.availability === 'unavailable' && !record.authProbeFailed)
    record.reachabilityReason = ok ? 'session_rejected' : reason
  if (hadOpened) return
  if (ok) noteRefusedSignIn(record.name, closedAt)
  else forgetRefusedSignIns(record.name)
}

/** Takes in one message: the connection's own facts, the request that waits for it, then everybody on the bus. */
export function dispatchAgentMessage(record: AgentConnection, text: string, bus: EventBus = wsBus) {
  record.dataReceived += text.length
  let message: AgentReply
  try {
    message = parseExactJson(text) as AgentReply
  } catch {
    return
  }
  if (typeof message !== 'object' || message === null) return

  if (message.action === 'agent_health') record.systemHealth = healthOf(message as AgentHealth)
  else if (message.action === 'system_info') record.systemInfo = systemInfoOf(message as SystemInfo)

  answerRequest(record, message)
  bus.emit('data', { agent: record.name, data: message })
}

/** Opens a lost connection again with what is known of it. */
export async function reconnect(agentLabel: string) {
  const record = getConnection(agentLabel)
  if (!record || record.isConnecting) return
  // Browser mode has one connection at a time, that of the agent in view.
  if (isBrowserMode() && websocketStore.managerStore?.agent !== agentLabel) return

  const delayMs = signInDelayMs(agentLabel)
  if (delayMs > 0) {
    setTimeout(reconnect, delayMs, agentLabel)
    return
  }
  record.isConnecting = true // one attempt at a time, also while the way is looked for
  const address = await findAgentSocket(record.connectionString)
  const isWanted = record.isConnecting && !record.websocket && getConnection(agentLabel) === record
  if (!isWanted) return
  record.isConnecting = false
  wireAgentSocket(createAgentSocket(address, record.username, record.password), record)
}

wsBus.on('reconnect', reconnect)
