/*
 * Tells a session who it is and how the host is doing, and passes `proxy` requests on to the
 * agent's table of services.
 */
import type { HostActions } from '@/core/protocol/host'
import type { SessionActions } from '@/core/protocol/session'
import type { ActionsOf } from './actions'
import { Refusal } from './refusal'

export const hostActions: ActionsOf<SessionActions & HostActions> = {
  whoami: (_, { agent, session }) => ({
    parameters: { username: session.user.name, ...agent.users.rightsOf(session.user) },
  }),

  enable_stdout({ enable }, { session }) {
    // Kept on the session, so one session's choice leaves the others as they are.
    session.wantsConsoleOutput = enable
  },

  request_system_info: (_, { agent }) => agent.host.systemInfo(),

  request_agent_health: (_, { agent }) => agent.host.health(),

  proxy({ action }, { agent }) {
    const ask = agent.services[action]
    if (!ask) throw new Refusal('unknown-proxy-action', `Nobody answers "${action}"`)
    return ask()
  },
}
