import { getConnection, titleOf } from '../connections/registry'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { keyOfServer } from './keyOfServer'
import { getServerDisplayName } from './serverNames'

/** What agents last told of each server, kept beyond the screens that show it. */
const lastRecords = new Map<string, ServerRecord>()

export function rememberServer(agent: string, record: ServerRecord) {
  const key = keyOfServer(agent, record.id ?? '')
  // Lists may leave out where the name stands.
  if (record.environment || !lastRecords.has(key)) lastRecords.set(key, record)
}

/** Names a host in a message, by what the operator calls it. */
export function aboutAgent(agent: string): string {
  const connection = getConnection(agent)
  return connection ? titleOf(connection) : agent
}

/** Names something on a host in a message, such as an application. */
export const aboutPart = (agent: string, name: string) => `${name} · ${aboutAgent(agent)}`

/** Names a server in a message, with its host: every second one has a "Rust 1". */
export const aboutServer = (agent: string, server: ServerId) =>
  aboutPart(agent, getServerDisplayName(lastRecords.get(keyOfServer(agent, server))) || String(server))
