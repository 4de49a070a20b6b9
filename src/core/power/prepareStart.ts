import { isRefused } from '../asking/isRefused'
import { getConnection } from '../connections/registry'
import type { ServerId, ServerState } from '../protocol/servers'
import type { LiveServer } from '../servers/liveServers'
import { MINUTE } from '../values/time'
import { parseIso8601 } from '../values/timestamps'
import { askPower, type AskStart } from './askPower'

/** Agents don't always round the same moment alike. */
const ROUNDED_MS = 1_000

const TAKEN_DOWN: (ServerState | undefined)[] = ['server.stopped', 'server.updating']

/**
 * To be called when a start is promised; what it answers sends the start, perhaps days later. While the connection was
 * lost, others may have run the server and stopped it for work of their own: then it is theirs to start, and "in_use".
 * Once it isn't wanted any more, nothing is sent, and nothing answered.
 */
export function prepareStart(server: ServerId, live: LiveServer, isWanted: () => boolean): AskStart {
  const { agent } = live
  const socket = getConnection(agent)?.websocket
  const runBefore = parseIso8601(live.record?.runtime_since)

  return async () => {
    if (runBefore !== null && getConnection(agent)?.websocket !== socket) {
      const failure = await live.refresh(MINUTE) // right after a reconnect, busy hosts are slow
      if (failure && !isRefused(failure)) return { ...failure, error: 'unsent' }
      const { state, runtime_since } = live.record ?? {}
      const lastRun = parseIso8601(runtime_since) ?? runBefore
      const isTheirs = TAKEN_DOWN.includes(state) && lastRun > runBefore + ROUNDED_MS
      if (isTheirs) return { status: 'error', error: 'in_use', details: '' }
    }
    return isWanted() ? askPower(agent, 'server_start', server) : undefined
  }
}
