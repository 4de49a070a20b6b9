import type { Failure } from '../protocol/envelope'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { holdServer } from '../servers/liveServers'
import { isWorkedOn } from '../servers/serverStates'
import { useActionsStore } from './actions'

/** Its agent works on the server, perhaps for somebody else, or this page is starting or stopping it. */
export const isInUse = (agent: string, server: ServerId, record: ServerRecord) =>
  isWorkedOn(record) || useActionsStore().actionFor(agent, server) !== undefined

/**
 * For work that needs a server at rest, after the yes to its question: while that was open, a schedule or a colleague may
 * have started the server. Reads the record anew, and answers why the work can't begin if that no longer `isFree`.
 */
export async function findHindrance(
  agent: string,
  server: ServerId,
  isFree: (record: ServerRecord) => boolean,
): Promise<Failure | undefined> {
  const { live, letGo } = holdServer(agent, server)
  const failure = await live.refresh()
  letGo()
  if (failure || (live.record && isFree(live.record))) return failure
  return { status: 'error', error: 'in_use', details: '' }
}
