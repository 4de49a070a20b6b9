import { isAgentVersionAtLeast } from '@/core/access/versions'

interface Visitor {
  may: (permissionKey: string) => boolean
  /** There are servers that the operator may see by rights for them alone. */
  hasOwnServers: boolean
  /** Of the agent; none before it has told. */
  version?: string
  isDeveloper: boolean
}

/** Which pages of an agent the sidebar offers. */
export function offeredPages({ may, hasOwnServers, version, isDeveloper }: Visitor) {
  const mayAny = (...keys: string[]) => keys.some(may)

  const users = mayAny('role.list', 'user.list', 'users.audit')
  const webhooks = mayAny('webhook.manage', 'webhooks.manage')
  const applications = isDeveloper && mayAny('application.list', 'application.manage')
  const mayKeepHouse = mayAny('server.update', 'root.internals')
  const settings =
    may('agent.system_info') ||
    users ||
    webhooks ||
    mayAny('titles.status', 'titles.request') ||
    applications ||
    (mayKeepHouse && (isDeveloper || isAgentVersionAtLeast(version, '1.1.40')))

  return {
    /** The host's own page, with all that belongs to it. */
    system: settings,
    users,
    webhooks,
    titles: may('titles.status') && may('titles.request'),
    applications,
    settings,
    dashboard:
      ((may('server.list') && may('server.view')) || hasOwnServers) &&
      isAgentVersionAtLeast(version, '1.1.5'),
    deploy: may('server.deploy'),
    servers: may('server.list') || hasOwnServers,
  }
}

/** Where an agent opens: at the first of its pages that the operator is offered, by the name of its route. */
export function firstPage({ system, dashboard, deploy }: ReturnType<typeof offeredPages>) {
  if (!system && dashboard) return 'agent_servers'
  return !system && deploy ? 'agent_server_deploy' : 'agent_view'
}
