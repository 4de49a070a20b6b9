/*
 * Lets a client send commands to a game's remote console, read back what was said there, and open
 * or end a live stream. A command and its answer both end up in the server's `rconLog`, which the
 * reading action filters by time. A stream begins with a token that the agent keeps together with
 * the server.
 */
import { randomUUID } from 'node:crypto'
import type { ServerConsoleActions } from '@/core/protocol/serverConsole'
import type { ActionsOf } from './actions'
import { Refusal } from './refusal'

export const serverConsoleActions: ActionsOf<ServerConsoleActions> = {
  server_rcon_send({ server: id, payload }, { agent }) {
    const server = agent.server(id)
    if (!server.isRunning) throw new Refusal('rcon-error', 'The remote console is not connected')
    // The game takes one command after the other, and answers on a way of its own, after the agent's "ok".
    agent.later(0, () => {
      // The command is logged before `say` logs the answer, so a reader finds the two in that
      // order.
      server.rconLog.push({ date: Date.now() / 1000, direction: 'in', payload })
      server.say(server.answerCommand(payload))
    })
  },

  server_rcon_read: ({ server, since }, { agent }) => ({
    parameters: {
      rcon_logs: agent
        .server(server)
        .rconLog.filter(entry => entry.date >= since)
        .map(({ direction, payload }) => ({ direction, payload })),
    },
  }),

  server_stream({ server: id }, { agent }) {
    const server = agent.server(id)
    if (!server.isRunning) throw new Refusal('stream-error', 'The server is not running')
    const token = randomUUID()
    agent.streamTokens.set(token, server)
    return { parameters: { token } }
  },

  server_stream_cancel: ({ server }, { agent }) => agent.server(server).endStreams(),
}
