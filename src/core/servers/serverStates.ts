import type { ServerRecord } from '../protocol/servers'

/** The agent is taking the server down, for good or to start it again. Until it is down its state says "running". */
export function isStopping(server?: ServerRecord | null) {
  const { busy, action } = server?.internal_state ?? {}
  return busy === true && (action === 'server_stop' || action === 'server_restart')
}
