import { parseAgentUrl, placeOf } from './addresses'
import type { AgentConnection, ReachabilityReason } from './registry'
import { lacksPassword, loadConnections, type SavedConnection } from './savedConnections'

/** Why nobody can sign in with a saved entry, if anything is missing in it. */
export function passwordFault(entry: SavedConnection): ReachabilityReason | undefined {
  if (!lacksPassword(entry)) return undefined
  return entry.isKeyringLocked ? 'keyring_locked' : 'password_missing'
}

/** Another manager may have saved a new password or address of the agent. */
export async function takeSavedAccess(record: AgentConnection) {
  const saved = await loadConnections().catch(() => []) // reported where the list is read
  const entry = saved.find(({ name }) => name === record.name)
  if (entry) takeAccess(record, entry)
}

/** As browsers write it: host names are saved as they were typed. */
const plainUrl = (url: string) => (URL.canParse(url) ? new URL(url).href : url)

/** Whether a connection already goes to this address, and as this user. */
export const hasAccess = (
  record: AgentConnection,
  { url, username }: Pick<SavedConnection, 'url' | 'username'>,
) =>
  plainUrl(url) === plainUrl(record.connectionString) &&
  [record.username, record.savedUsername].includes(username)

export function takeAccess(record: AgentConnection, entry: SavedConnection) {
  const address = parseAgentUrl(entry.url)
  if (address.valid && entry.url !== record.connectionString)
    Object.assign(record, placeOf(address), { connectionString: entry.url })
  record.username = entry.username || record.username
  record.savedUsername = entry.username
  record.password = entry.password || record.password
  if (!record.password) record.signInFailure = passwordFault(entry)
  else if (lacksAccess(record)) record.signInFailure = undefined
}

/** True when no agent was asked, since the manager itself has no password to send. */
export const lacksAccess = ({ signInFailure }: AgentConnection) =>
  signInFailure === 'keyring_locked' || signInFailure === 'password_missing'
