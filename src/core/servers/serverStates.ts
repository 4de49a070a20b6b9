import type { ServerRecord, ServerState } from '../protocol/servers'

const AT_REST: (ServerState | undefined)[] = [
  'server.created',
  'server.stopped',
  'server.exited',
  'server.crashed',
]

/** Neither up nor on its way there or back. */
export const isAtRest = (state?: ServerState) => AT_REST.includes(state)

/** Up, or on its way there. */
export const isUp = (server?: ServerRecord) =>
  server?.state === 'server.start' || server?.state === 'server.running'

/** The agent works on the server, which takes nothing else meanwhile. While its game is copied, it needn't say so. */
export const isWorkedOn = (server?: ServerRecord) =>
  server?.internal_state?.busy === true || server?.state === 'server.updating'

/** The agent is taking the server down, for good or to start it again. Until it is down its state says "running". */
export function isStopping(server?: ServerRecord | null) {
  const { busy, action } = server?.internal_state ?? {}
  return busy === true && (action === 'server_stop' || action === 'server_restart')
}
