import { parseAgentUrl, placeOf } from './addresses'
import type { AgentConnection } from './registry'
import { loadConnections } from './savedConnections'

/** Another manager may have saved a new password or address of the agent. */
export async function takeSavedAccess(record: AgentConnection) {
  const saved = await loadConnections().catch(() => []) // reported where the list is read
  const entry = saved.find(({ name }) => name === record.name)
  if (!entry) return
  const address = parseAgentUrl(entry.url)
  if (address.valid && entry.url !== record.connectionString)
    Object.assign(record, placeOf(address), { connectionString: entry.url })
  record.username = entry.username || record.username
  record.password = entry.password || record.password
}
