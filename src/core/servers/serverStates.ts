import type { ServerRecord, ServerState } from '../protocol/servers'

const AT_REST: (ServerState | undefined)[] = [
  'server.created',
  'server.stopped',
  'server.exited',
  'server.crashed',
]

/** Neither up nor on its way there or back. */
export const isAtRest = (state?: ServerState) => AT_REST.includes(state)

/** The agent is taking the server down, for good or to start it again. Until it is down its state says "running". */
export function isStopping(server?: ServerRecord | null) {
  const { busy, action } = server?.internal_state ?? {}
  return busy === true && (action === 'server_stop' || action === 'server_restart')
}
