import type { ServerRecord, ServerState } from '../protocol/servers'
import { isStopping } from '../servers/serverStates'

/** For servers without a grace period of their own. */
const SHORT_GRACE_SECONDS = 3
/**
 * An agent that accepted a restart and shows nothing of it for this long has been quicker than the looks at it; one that
 * leaves the server down for this long without working on it has given up.
 */
const QUIET_MS = 5_000
/** After this an agent that has accepted a restart, but still runs the server as before, has forgotten it. */
const LONGEST_QUIET_MS = 20_000

const DOWN: (ServerState | undefined)[] = ['server.stopped', 'server.created']
const ON_THE_WAY: (ServerState | undefined)[] = ['server.stopping', 'server.start', ...DOWN]
const GONE: (ServerState | undefined)[] = ['server.crashed', 'server.exited', 'server.removed']

/** The agent itself is to start the stopped server again. */
export const isAwaitingRestart = (record?: ServerRecord) =>
  record?.state === 'server.stopped' && isRestarting(record)

const isRestarting = ({ internal_state }: ServerRecord) =>
  internal_state?.busy === true && internal_state.action === 'server_restart'

/** How long a stopped server waits for its next start. */
export function graceSeconds({ process }: ServerRecord) {
  const seconds = Math.ceil(Number(process?.grace_period))
  return seconds > 0 ? seconds : SHORT_GRACE_SECONDS
}

/**
 * Follows a server whose restart its agent has accepted. Each record that comes in gives: "waiting", "starting", "up",
 * "called off" when it runs on as before, or "failed" when it doesn't come back or is never taken down. `runBefore` is
 * the `runtime_since` from before the restart. With `wasGoingDown` the server was seen on its way down before the agent
 * accepted: it may do so only then, and show the server as running for a moment more. Times are in ms since 1970.
 */
export function followRestart(acceptedAt: number, runBefore?: string, wasGoingDown = false) {
  let hasBegun = false
  let hasBeenDown = false
  let idleSince: number | undefined
  return (record: ServerRecord, now: number): 'waiting' | 'starting' | 'up' | 'called off' | 'failed' => {
    const { state } = record
    hasBeenDown ||= ON_THE_WAY.includes(state)
    hasBegun ||= hasBeenDown || isStopping(record)
    // A game may also crash while players are warned: its agent goes on with the restart.
    if (GONE.includes(state)) return isRestarting(record) ? 'waiting' : 'failed'
    if (state === 'server.start') return 'starting'
    if (state === 'server.running') {
      const quietMs = now - acceptedAt
      if (isStopping(record) || (!hasBegun && quietMs < QUIET_MS)) return 'waiting'
      if (hasBeenDown || !runBefore || record.runtime_since !== runBefore) return 'up'
      if (hasBegun || wasGoingDown) return 'called off'
      return quietMs < LONGEST_QUIET_MS ? 'waiting' : 'failed'
    }
    // A scheduled task may take the server while it is down; it starts after that.
    idleSince = DOWN.includes(state) && !record.internal_state?.busy ? (idleSince ?? now) : undefined
    return idleSince !== undefined && now - idleSince >= QUIET_MS ? 'failed' : 'waiting'
  }
}
