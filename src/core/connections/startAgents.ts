import { isBrowserMode } from '@/bridge/browserMode'
import { parseAgentUrl, placeOf } from './addresses'
import { connectAgent } from './openConnection'
import { checkAgentAvailability } from './probes'
import { BROWSER_LIST_KEY } from './browserList'
import {
  dropConnection,
  getConnection,
  newConnection,
  storeConnection,
  websocketStore,
  type AgentConnection,
} from './registry'
import { leaveSocket } from './release'
import { passwordFault } from './savedAccess'
import { tellOfSavedList } from './savedListNotices'
import {
  checkPasswordIntegrity,
  lacksPassword,
  loadConnections,
  savedAgentsUnreadable,
  type SavedConnection,
} from './savedConnections'

const PROBE_GAP_MS = 500
const CONNECT_DELAY_MS = 200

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

/** The labels that the saved list held when it was last read here. */
let listed = new Set<string>()

type Removed = (connection: AgentConnection) => void

/** After the saved list was written: what another manager has added comes, and what it has removed goes. */
async function takeListChanges(onRemoved: Removed) {
  const before = listed
  const known = websocketStore.connections
  const saved = await restoreConnections()
  if (savedAgentsUnreadable.value) return
  for (const { name, displayName, autoConnect } of saved) {
    const record = getConnection(name)
    if (record) Object.assign(record, { displayName: displayName || name, autoConnect })
  }
  for (const name of before) {
    const record = getConnection(name)
    if (listed.has(name) || !record) continue
    leaveSocket(record)
    dropConnection(name)
    onRemoved(record)
  }
  seekAgents(saved.filter(({ name }) => !known.has(name)))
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

/** The start-up calls it once, and hears of each agent that another manager has removed. */
export function followSavedList(onRemoved: Removed) {
  const persisted = globalThis.desktopAPI?.connectionsPersist
  persisted?.onNotice(notice => void tellOfSavedList(notice))
  const take = () => void takeListChanges(onRemoved)
  if (persisted) persisted.onChanged(take)
  else addEventListener('storage', ({ key }) => key === BROWSER_LIST_KEY && take())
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
  if (!savedAgentsUnreadable.value) listed = new Set(saved.map(({ name }) => name))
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
