import { isBrowserMode } from '@/bridge/browserMode'
import { isWindowHeld } from '../editing/leaveGuard'
import { pause } from '../values/time'
import { parseAgentUrl, placeOf } from './addresses'
import { reconnect } from './agentSocket'
import { isAtWork } from './agentWork'
import { lookUpAddress } from './hostFacts'
import { connectAgent } from './openConnection'
import { checkAgentAvailability } from './probes'
import { BROWSER_LIST_KEY } from './browserList'
import {
  dropConnection,
  getConnection,
  isInUse,
  newConnection,
  storeConnection,
  websocketStore,
  type AgentConnection,
} from './registry'
import { leaveSocket } from './release'
import { hasAccess, lacksAccess, passwordFault, takeAccess } from './savedAccess'
import { tellOfSavedList } from './savedListNotices'
import {
  checkPasswordIntegrity,
  lacksPassword,
  loadConnections,
  savedAgentsUnreadable,
  savedListWrites,
  type SavedConnection,
} from './savedConnections'

const PROBE_GAP_MS = 500
const CONNECT_DELAY_MS = 200
const LOOK_AGAIN_MS = 200

/**
 * Gives the saved agents their connections, looks for one after the other and connects those that want it. When they
 * can't be read, `savedAgentsUnreadable` says so; call again once they can. A window for one agent's file has no use for
 * the others.
 */
export async function startAgents(only?: string | null) {
  const saved = await restoreConnections(only)
  if (saved.length) void reportMissingPasswords()
  seekAgents(saved, !!only)
}

function seekAgents(saved: readonly SavedConnection[], connectsAll = false) {
  saved.forEach(({ name, autoConnect }, place) => {
    // Nobody knows yet that it is away, and its turn can be half a minute off.
    const record = getConnection(name)
    if (record?.availability === 'unavailable') record.availability = 'checking'
    setTimeout(async () => {
      const isThere = await checkAgentAvailability(name)
      if (isThere && (autoConnect || connectsAll) && !isBrowserMode())
        setTimeout(connectAgent, CONNECT_DELAY_MS, name)
    }, place * PROBE_GAP_MS)
  })
}

/** The saved list as it was last read here, by agent label. */
let listed = new Map<string, SavedConnection>()

type Removed = (connection: AgentConnection) => void

/**
 * After the saved list was written: what another window has added comes, what it has removed goes, and what has another
 * address or user is connected anew.
 */
async function takeListChanges(only: string | null | undefined, onRemoved: Removed) {
  const before = listed
  const known = websocketStore.connections
  const saved = await restoreConnections(only)
  if (savedAgentsUnreadable.value) return
  savedListWrites.value++
  for (const entry of saved) {
    const record = getConnection(entry.name)
    if (!record) continue
    Object.assign(record, { displayName: entry.displayName || entry.name, autoConnect: entry.autoConnect })
    if (!isAsSaved(record, entry)) void takeEntry(record, !!only, onRemoved)
  }
  for (const name of before.keys()) {
    const record = getConnection(name)
    if (!record || listed.has(name)) continue
    record.autoConnect = false // that would save it once more
    void takeEntry(record, !!only, onRemoved)
  }
  seekAgents(saved.filter(({ name }) => !known.has(name)))
}

/** The next sign-in takes another password by itself. Where there was none, only one brings a next sign-in. */
const isAsSaved = (record: AgentConnection, entry: SavedConnection) =>
  hasAccess(record, entry) && (!lacksAccess(record) || lacksPassword(entry))

/** Agents that have changed while work on them is under way. */
const awaited = new Set<AgentConnection>()

/** Lets the connection be as the list says, once no work breaks off with it. */
async function takeEntry(record: AgentConnection, connectsAll: boolean, onRemoved: Removed) {
  if (awaited.has(record)) return
  const { name } = record
  awaited.add(record)
  while (listed.has(name) ? isAtWork(record) : isWindowHeld(name)) await pause(LOOK_AGAIN_MS)
  awaited.delete(record)
  if (getConnection(name) !== record) return

  const entry = listed.get(name)
  if (entry && isAsSaved(record, entry)) return // the operator has changed it here meanwhile
  const wasInUse = isInUse(record)
  leaveSocket(record)
  if (!entry) {
    dropConnection(name)
    onRemoved(record)
    return
  }
  takeAccess(record, entry)
  void lookUpAddress(record)
  if (wasInUse) void reconnect(name)
  else seekAgents([entry], connectsAll)
}

/** Asks the system's keyring once more, and connects the others that waited for it like `pressed`. */
export async function askKeyringAgain(pressed: AgentConnection) {
  await desktopAPI!.connectionsPersist.askKeyring()
  const saved = await loadConnections().catch(() => []) // reported where the list is read
  seekAgents(
    saved.filter(entry => {
      const record = getConnection(entry.name)
      if (record === pressed || record?.signInFailure !== 'keyring_locked') return false
      record.signInFailure = passwordFault(entry)
      return !record.signInFailure
    }),
  )
}

/** The start-up calls it once, and hears of each agent that another window has removed. `only` is as in `startAgents`. */
export function followSavedList(only: Promise<string | null> | undefined, onRemoved: Removed) {
  const persisted = globalThis.desktopAPI?.connectionsPersist
  persisted?.onNotice(notice => void tellOfSavedList(notice))
  const take = async () => takeListChanges(await only, onRemoved)
  if (persisted) persisted.onChanged(take)
  else addEventListener('storage', ({ key }) => key === BROWSER_LIST_KEY && void take())
}

async function reportMissingPasswords() {
  const { valid, issues } = await checkPasswordIntegrity()
  if (valid) return
  console.error('⚠️ PASSWORD INTEGRITY WARNING ⚠️')
  console.error('Some agent connections are missing passwords:', issues)
  console.error('These agents will not be able to connect. Please reconfigure them.')
}

/**
 * Gives every saved agent its connection, not yet opened, and answers the saved entries. When they can't be read there
 * are none; a later call takes them in.
 */
export async function restoreConnections(only?: string | null): Promise<SavedConnection[]> {
  const all = await loadConnections().catch(() => []) // reported where the list is read
  const saved = only ? all.filter(({ name }) => name === only) : all
  if (!savedAgentsUnreadable.value) listed = new Map(saved.map(entry => [entry.name, entry]))
  if (saved.some(lacksPassword))
    console.warn('[Password Integrity] Some connections have missing passwords. They may fail to connect.')

  for (const entry of saved) {
    const { name, url, username, password, displayName, autoConnect } = entry
    if (getConnection(name)) continue
    const address = parseAgentUrl(url)
    if (!address.valid) {
      console.error(`[${name}] Invalid WebSocket URL:`, url)
      continue
    }
    storeConnection(
      newConnection({
        ...placeOf(address),
        name,
        username,
        password,
        connectionString: url,
        displayName: displayName || name,
        autoConnect: autoConnect ?? true,
        signInFailure: passwordFault(entry),
      }),
    )
  }
  return saved
}
