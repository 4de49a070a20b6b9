import { isBrowserMode } from '@/bridge/browserMode'
import { parseAgentUrl, placeOf } from './addresses'
import { createAgentSocket, findAgentSocket, wireAgentSocket } from './agentSocket'
import { lookUpAddress } from './hostFacts'
import { classifyNetworkError, probeAgentCredentials } from './probes'
import { dropConnection, getConnection, isRefusal, newConnection, storeConnection } from './registry'
import { releaseOtherConnections } from './release'
import { takeSavedAccess } from './savedAccess'
import { changeSavedConnections, type SavedConnection } from './savedConnections'
import { wsBus, type EventBus } from './wsBus'

/**
 * Connects to an agent and saves it; an address that is no agent's does nothing. Resolves once the socket is made, so
 * `waitUntilReady` comes next. Rejects when the agent can't be saved or the socket can't be made; an agent that was
 * new is then forgotten again. A connection that is to be replaced has to be closed first.
 */
export async function openAgentConnection(
  bus: EventBus,
  agentLabel: string,
  url: string,
  username: string,
  password: string,
): Promise<void> {
  const address = parseAgentUrl(url)
  if (!address.valid) return

  const known = getConnection(agentLabel)
  const record = known ?? newConnection({ name: agentLabel, availability: 'checking' })
  if (record.connectionString !== url) record.systemInfo = undefined // it may be another host's
  record.connectionString = url
  record.username = username || record.username
  record.password = password || record.password
  const place = placeOf(address)
  // What the same name resolved to before stands until the answer comes.
  if (place.hostname && place.hostname === record.hostname) place.ip_addr = record.ip_addr
  Object.assign(record, place)
  if (place.hostname) void lookUpAddress(record)
  storeConnection(record)
  const wasRemoved = () => getConnection(agentLabel) !== record

  let isNewEntry = false
  try {
    await changeSavedConnections(list => {
      if (wasRemoved()) return
      const entry = list.find(({ name }) => name === agentLabel)
      isNewEntry = !entry
      if (entry) updateEntry(entry, { url, username, password })
      else list.push(newEntry(agentLabel, { url, username, password }, list))
      record.displayName = entry?.displayName || agentLabel
    })
    const address = await findAgentSocket(url)
    if (wasRemoved()) return

    if (isBrowserMode()) releaseOtherConnections(agentLabel)
    const socket = createAgentSocket(address, username, password)
    record.username = record.savedUsername = username
    record.password = password
    wireAgentSocket(socket, record, bus)
  } catch (cause) {
    if (!known) dropConnection(agentLabel)
    if (isNewEntry) await withdrawEntry(agentLabel)
    throw cause
  }
}

type Access = Pick<SavedConnection, 'url' | 'username' | 'password'>

function updateEntry(entry: SavedConnection, { url, username, password }: Access) {
  entry.url = url
  if (username) entry.username = username
  if (password) entry.password = password
}

const newEntry = (name: string, access: Access, list: SavedConnection[]): SavedConnection => ({
  name,
  ...access,
  displayName: name,
  hierarchy: list.length ? 1 + Math.max(...list.map(entry => entry.hierarchy || 0)) : 0,
  autoConnect: true,
})

async function withdrawEntry(agentLabel: string) {
  try {
    await changeSavedConnections(list => list.filter(({ name }) => name !== agentLabel))
  } catch (cause) {
    console.error('[ws] Failed to remove connection from storage:', cause)
  }
}

/**
 * Connects to a known agent that can be reached; `preflight` asks first whether it accepts the credentials.
 * False when there is nothing to connect to; why stands in the connection. Never rejects.
 */
export async function connectAgent(agentLabel: string, { preflight = false } = {}): Promise<boolean> {
  const record = getConnection(agentLabel)
  if (!record) {
    console.error(`[${agentLabel}] Connection not found in store`)
    return false
  }
  if (record.isConnected || record.isConnecting) return true
  // A refused sign-in can be tried again: the agent is there.
  if (record.availability !== 'available' && !record.signInFailure) return false

  record.availability = 'connecting'
  await takeSavedAccess(record)
  if (record.isConnecting || record.availability !== 'connecting') return record.isConnecting
  const { connectionString, statusURL, username, password } = record
  if (!connectionString || !username || !password) {
    record.availability = 'error'
    record.reachabilityReason = record.signInFailure ??= 'password_missing'
    return false
  }
  try {
    if (preflight) {
      const { ok, reason } = await probeAgentCredentials(statusURL, username, password)
      // Meanwhile the agent may have been let go of or removed, or its lost connection opened again.
      if (record.isConnecting || record.availability !== 'connecting') return record.isConnecting
      record.signInFailure = isRefusal(reason) ? reason : undefined
      if (!ok) {
        record.availability = 'error'
        record.reachabilityReason = reason
        return false
      }
    }
    await openAgentConnection(wsBus, agentLabel, connectionString, username, password)
    return true
  } catch (cause) {
    console.error(`[${agentLabel}] Failed to establish connection:`, cause)
    record.availability = 'error'
    record.reachabilityReason ??= classifyNetworkError(cause)
    return false
  }
}

/** Resolves once the agent is connected and signed in, rejects when that fails or takes too long. */
export function waitUntilReady(agentLabel: string, timeoutMs = 30_000): Promise<void> {
  const record = getConnection(agentLabel)
  const isReady = () => record!.isConnected && record!.isAuthenticated

  return new Promise((resolve, reject) => {
    if (!record) return reject(new Error(`[${agentLabel}] WebSocket does not exist`))
    if (isReady()) return resolve()

    const look = setInterval(() => {
      if (isReady()) end(resolve)
      else if (record.signInFailure && !record.isConnecting)
        end(() => reject(new Error(`[${agentLabel}] The sign-in failed: ${record.signInFailure}`)))
    }, 25)
    const limit = setTimeout(
      () => end(() => reject(new Error(`[${agentLabel}] WebSocket timed out after ${timeoutMs}ms`))),
      timeoutMs,
    )
    function end(settle: () => void) {
      clearInterval(look)
      clearTimeout(limit)
      settle()
    }
  })
}
