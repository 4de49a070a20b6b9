import { askAgent } from '../asking/askAgent'
import { getConnection } from '../connections/registry'
import type { Answer } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { isStopping } from '../servers/serverStates'

type PowerAnswer = Answer<'server_restart'>

const TIMEOUT_MS = 600_000
const LOOK_MS = 5_000

/**
 * Starts, stops or restarts a server, which takes an agent up to minutes to answer. An answer that was lost with its
 * connection never comes: then the server shows how it ended, once the agent is back.
 */
export async function askPower(
  agent: string,
  action: 'server_start' | 'server_stop' | 'server_restart',
  server: ServerId,
): Promise<PowerAnswer> {
  const socket = getConnection(agent)?.websocket
  let timer: ReturnType<typeof setInterval> | undefined

  const seen = new Promise<PowerAnswer>(settle => {
    timer = setInterval(async () => {
      if (getConnection(agent)?.websocket === socket) return
      const reply = await askAgent(agent, 'server', { server })
      if (reply.status !== 'ok' || isStopping(reply.server)) return
      const isUp = ['server.start', 'server.running'].includes(reply.server?.state ?? '')
      // Between its halves a restart looks like none: what becomes of it is followed from here on.
      const hasWorked = action === 'server_restart' || isUp === (action === 'server_start')
      if (!hasWorked && reply.server?.internal_state?.busy) return // it may still be at it
      settle(hasWorked ? { status: 'ok' } : { status: 'error', error: 'expired', details: '' })
    }, LOOK_MS)
  })

  const answer = await Promise.race([askAgent(agent, action, { server }, TIMEOUT_MS), seen])
  clearInterval(timer)
  return answer
}
