import { isBrowserMode } from '@/bridge/browserMode'
import { parseExactJson } from '../values/exactNumbers'
import type { AgentReply } from '../protocol/envelope'
import type { AgentHealth, SystemInfo } from '../protocol/host'
import { withoutNull } from '../protocol/withoutNull'
import { buildAgentSocketUrl, findSocketAddress } from './addresses'
import { healthOf, signIn, systemInfoOf } from './handshake'
import { probeAgentCredentials, probeAgentStatus } from './probes'
import { getConnection, isRefusal, type AgentConnection, type ReachabilityReason } from './registry'
import { isWantedInBrowser } from './release'
import { answerRequest, endRequests } from './requests'
import { takeSavedAccess } from './savedAccess'
import { canSignInWith } from './signInFault'
import { forgetRefusedSignIns, noteRefusedSignIn, signInDelayMs } from './signInPatience'
import { wsBus, type EventBus } from './wsBus'

const AGAIN_MS = 5_000

/** A browser itself waits for minutes until a socket opens. */
const OPENING_TIMEOUT_MS = 15_000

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
  let isReadable = true

  const former = record.websocket // two attempts may meet, such as the operator's and the one after a lost connection
  record.websocket = socket
  record.isConnecting = true
  record.isConnected = false
  record.isAuthenticated = false
  former?.close()
  endRequests(former)

  const opening = setTimeout(() => isCurrent() && loseSocket(record, 'unanswered', bus), OPENING_TIMEOUT_MS)

  socket.addEventListener('open', () => {
    clearTimeout(opening)
    if (!isCurrent()) {
      socket.close()
      return
    }
    hasOpened = true
    record.isConnected = true
    record.lastHeardMs = performance.now()
    if (!record.signInFailure) record.availability = 'connecting'
    bus.emit('connected', agentLabel)
    void signIn(record, socket).then(failure => {
      if (failure && isCurrent())
        loseSocket(record, failure === 'unanswered' && !isReadable ? 'unreadable' : failure, bus)
    })
  })

  socket.addEventListener('message', event => {
    if (isCurrent()) isReadable = dispatchAgentMessage(record, event.data, bus)
  })

  socket.addEventListener('error', () => {
    if (isCurrent()) record.reachabilityReason ??= 'network'
  })

  socket.addEventListener('close', () => {
    clearTimeout(opening)
    if (!isCurrent()) return
    const wasSignedIn = record.isAuthenticated
    takeClose(record, bus)
    void judgeClose(record, { hasOpened, wasSignedIn, closedAt: Date.now() })
  })
}

/** Gives up a socket to which nobody answers. Its own closing could take minutes. */
export function loseSocket(record: AgentConnection, reason: ReachabilityReason, bus: EventBus = wsBus) {
  const socket = record.websocket
  if (reason === 'unanswered') record.reachabilityReason ??= 'timeout'
  else record.reachabilityReason = record.signInFailure = reason
  if (reason === 'session_rejected') noteRefusedSignIn(record.name, Date.now())
  takeClose(record, bus)
  socket?.close()
  if (reason === 'unanswered') void judgeSilence(record)
}

function takeClose(record: AgentConnection, bus: EventBus) {
  const socket = record.websocket
  record.websocket = undefined
  record.isConnecting = false
  record.isConnected = false
  record.isAuthenticated = false
  record.availability = record.signInFailure ? 'error' : 'unavailable'
  record.installationDetails = undefined
  record.systemHealth = undefined // figures of a host that nobody hears any more
  endRequests(socket)
  bus.emit('disconnected', record.name)
}

interface ClosedSocket {
  hasOpened: boolean
  wasSignedIn: boolean
  closedAt: number
}

/** A browser doesn't say why a socket closed or never opened, so the agent is asked over HTTP. */
async function judgeClose(record: AgentConnection, { hasOpened, wasSignedIn, closedAt }: ClosedSocket) {
  const { name, statusURL, username, password } = record
  if (!(await isStillThere(record)) || !isStillClosed(record)) return
  if (hasOpened) {
    record.reachabilityReason = 'hung_up'
    if (!wasSignedIn) refuse(record, 'hung_up')
    return
  }
  // The agent is there and let no socket open.
  noteRefusedSignIn(name, closedAt)
  const { reason = 'hung_up' } = await probeAgentCredentials(statusURL, username, password)
  if (isStillClosed(record)) refuse(record, reason)
}

/** A host that is switched off is as silent as an agent that lets a socket open and says nothing. */
async function judgeSilence(record: AgentConnection) {
  if ((await isStillThere(record)) && isStillClosed(record)) refuse(record, 'unanswered')
}

const isStillClosed = (record: AgentConnection) =>
  getConnection(record.name) === record && !record.isConnecting

/** Whether an agent whose socket has closed still tells its status; if not, the connection says why. */
async function isStillThere(record: AgentConnection): Promise<boolean> {
  const { ok, reason } = await probeAgentStatus(record.statusURL)
  if (ok) return true
  forgetRefusedSignIns(record.name)
  // The next attempt may have begun meanwhile. Until it gets through, the reason stands.
  if (getConnection(record.name) === record && !record.isConnected) {
    record.signInFailure = undefined
    record.reachabilityReason = reason
    if (record.availability !== 'connecting') record.availability = 'unavailable'
  }
  return false
}

function refuse(record: AgentConnection, reason: ReachabilityReason) {
  record.reachabilityReason = record.signInFailure = reason
  record.availability = 'error'
}

/**
 * Takes in one message: the connection's own facts, the request that waits for it, then everybody on the bus. False
 * for what is no message of an agent.
 */
export function dispatchAgentMessage(record: AgentConnection, text: string, bus: EventBus = wsBus): boolean {
  record.dataReceived += text.length
  let message: AgentReply
  try {
    message = parseExactJson(text) as AgentReply
  } catch {
    return false
  }
  if (typeof message !== 'object' || message === null) return false

  record.lastHeardMs = performance.now()
  const data = withoutNull(message)
  if (data.action === 'agent_health') record.systemHealth = healthOf(data as AgentHealth)
  else if (data.action === 'system_info') record.systemInfo = systemInfoOf(data as SystemInfo)
  else if (data.action === 'request_system_info' && data.status === 'ok') {
    // The sign-in doesn't wait for ever, so a later answer counts too. What it leaves out stays as it is known.
    const told = Object.entries(systemInfoOf(data as SystemInfo)).filter(([, value]) => value)
    record.systemInfo = { ...record.systemInfo, ...Object.fromEntries(told) }
  }

  answerRequest(record, message)
  bus.emit('data', { agent: record.name, data })
  return true
}

/** Opens a lost connection again with what is known of it. */
export async function reconnect(agentLabel: string) {
  const record = getConnection(agentLabel)
  if (!record || record.isConnecting) return
  if (isBrowserMode() && !isWantedInBrowser(record)) return

  const delayMs = signInDelayMs(agentLabel)
  if (delayMs > 0) {
    setTimeout(reconnect, delayMs, agentLabel)
    return
  }
  record.isConnecting = true // one attempt at a time, also while the way is looked for
  if (record.signInFailure) await takeSavedAccess(record)
  const isWelcome = !isRefusal(record.signInFailure) || (await askForWelcome(record))
  const address = isWelcome ? await findAgentSocket(record.connectionString) : undefined
  const isWanted = record.isConnecting && !record.websocket && getConnection(agentLabel) === record
  if (!isWanted) return
  record.isConnecting = false
  if (address) wireAgentSocket(createAgentSocket(address, record.username, record.password), record)
  else setTimeout(reconnect, AGAIN_MS, agentLabel)
}

/** One refused question instead of a refused socket and the question why: agents count both. */
async function askForWelcome(record: AgentConnection): Promise<boolean> {
  const { name, statusURL, username, password } = record
  const { ok, reason } = await probeAgentCredentials(statusURL, username, password)
  if (ok) return true
  record.reachabilityReason = reason
  if (isRefusal(reason)) {
    record.signInFailure = reason
    noteRefusedSignIn(name, Date.now())
  }
  return false
}

wsBus.on('reconnect', reconnect)
