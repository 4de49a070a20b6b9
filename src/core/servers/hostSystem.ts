import { hasPermission } from '../access/permissions'
import { askThroughLoss } from '../asking/askThroughLoss'
import { until } from '../asking/until'
import { getConnection } from '../connections/registry'
import type { ServerId } from '../protocol/servers'
import { MINUTE } from '../values/time'
import { separatorIn } from './serverFiles'

const PATIENCE_MS = 10_000

/** Agents may refuse to describe their host to users with rights for single servers, or take too long. */
function isUnknown(agent: string) {
  const connection = getConnection(agent)
  return !!connection && !connection.systemInfo?.os?.family
}

/** The paths in a listing tell which system a host has that nobody describes. */
export function noteListing(agent: string, parameters: unknown, root?: string) {
  const separator = isUnknown(agent) && separatorIn(parameters, root)
  if (!separator) return
  const connection = getConnection(agent)!
  const os = { family: separator === '\\' ? 'windows' : 'linux' }
  connection.systemInfo = { ...connection.systemInfo, os }
}

/**
 * Resolves when the system of a server's host is known, as far as a listing of the server can tell, but after 10 s at most.
 * Whatever shows files or logs opens only then.
 */
export async function learnHostSystem(agent: string, server: ServerId) {
  if (!isUnknown(agent) || !hasPermission('file.read', server, agent)) return
  const question = { server, levels: 2 }
  const listing = askThroughLoss(agent, 'server_filetree', question, MINUTE, MINUTE).then(
    reply => reply.status === 'ok' && noteListing(agent, reply.parameters),
  )
  await Promise.race([listing, until(() => !isUnknown(agent), undefined, PATIENCE_MS)])
}
