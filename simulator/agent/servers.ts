/*
 * Maps each server request onto the simulated servers of one agent. Most handlers look the server
 * up through `agent.server` and leave the work to its own method, while the two subscription
 * handlers change the topics of the session that asks.
 */
import type { ServerActions } from '@/core/protocol/servers'
import type { ActionsOf } from './actions'

export const serverActions: ActionsOf<ServerActions> = {
  servers: (_, { agent }) => ({ servers: agent.servers.map(server => server.record) }),

  server: ({ server }, { agent }) => ({ server: agent.server(server).record }),

  server_start: ({ server }, { agent }) => agent.server(server).start(),

  server_stop: ({ server }, { agent }) => agent.server(server).stop(),

  server_restart: ({ server }, { agent }) => ({
    parameters: { restart_at: agent.server(server).restart() },
  }),

  server_stop_cancel: ({ server, force_update_skip }, { agent }) =>
    agent.server(server).cancelStop(force_update_skip),

  server_kill: ({ server }, { agent }) => agent.server(server).kill(),

  server_force_kill: ({ server }, { agent }) => agent.server(server).kill(),

  subscribe({ topic }, { agent, session }) {
    // Stores the id of the server that was found, not the topic as sent. The set holds strings,
    // hence `String` when `unsubscribe` deletes.
    session.topics.add(agent.server(topic).id)
  },

  unsubscribe({ topic }, { session }) {
    session.topics.delete(String(topic))
  },
}
