import { isBrowserMode } from '@/core/start/browserMode'
import { parseAgentUrl, placeOf } from './addresses'
import { connectAgent } from './openConnection'
import { checkAgentAvailability } from './probes'
import { getConnection, newConnection, storeConnection } from './registry'
import {
  checkPasswordIntegrity,
  lacksPassword,
  loadConnections,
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
  saved.forEach(({ name, autoConnect }, place) => {
    // Nobody knows yet that it is away, and its turn can be half a minute off.
    const record = getConnection(name)
    if (record?.availability === 'unavailable') record.availability = 'checking'
    setTimeout(async () => {
      const isThere = await checkAgentAvailability(name)
      if (isThere && (autoConnect || only) && !isBrowserMode())
        setTimeout(connectAgent, CONNECT_DELAY_MS, name)
    }, place * PROBE_GAP_MS)
  })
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
  if (saved.some(lacksPassword))
    console.warn('[Password Integrity] Some connections have missing passwords. They may fail to connect.')

  for (const { name, url, username, password, displayName, autoConnect } of saved) {
    if (getConnection(name)) continue
    const address = parseAgentUrl(url)
    if (!address.valid) {
      console.error(`[${name}] Invalid WebSocket URL:`, url)
      continue
    }
    storeConnection(
      newConnection({
        ...placeOf(address),
        ...{ name, username, password, connectionString: url },
        displayName: displayName || name,
        autoConnect: autoConnect ?? true,
      }),
    )
  }
  return saved
}
