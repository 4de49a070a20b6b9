import { inject, type InjectionKey } from 'vue'
import { resolveConnection } from '../connections/registry'
import type { ServerId } from '../protocol/servers'
import { isAgentVersionAtLeast } from './versions'

type Server = ServerId | null
type Agent = string | null

/**
 * Whether the user of an agent, by default the current one, may do something. Users with rights for single servers
 * have no others on any server that is named.
 */
export function hasPermission(permissionKey: string, serverId?: Server, agent?: Agent): boolean {
  const record = resolveConnection(agent)
  const isForServer = serverId !== undefined && serverId !== null && serverId !== ''
  if (isForServer && usesServerPermissionMap(agent)) {
    const rights = record!.server_permissions!
    return Object.hasOwn(rights, serverId) && grants(rights[serverId], permissionKey)
  }
  return grants(record?.permissions, permissionKey)
}

const grants = (list: unknown, permissionKey: string) =>
  Array.isArray(list) && (list.includes('*') || list.includes(permissionKey))

export const hasPermissions = (permissionKeys: readonly string[], serverId?: Server, agent?: Agent) =>
  permissionKeys.every(key => hasPermission(key, serverId, agent))

export const hasAnyPermission = (permissionKeys: readonly string[], serverId?: Server, agent?: Agent) =>
  permissionKeys.some(key => hasPermission(key, serverId, agent))

/** Rights are given for single servers here, so each server has to be asked about by itself. */
export const usesServerPermissionMap = (agent?: Agent) =>
  Object.keys(resolveConnection(agent)?.server_permissions ?? {}).length > 0

/** The servers for which the user was given this right by name. */
export const serversWith = (permissionKey: string, agent?: Agent) =>
  Object.entries(resolveConnection(agent)?.server_permissions ?? {}).flatMap(([server, rights]) =>
    grants(rights, permissionKey) ? [server] : [],
  )

/** Whether an agent, by default the current one, has at least this version. One that hasn't told its own hasn't. */
export const agentIsAtLeast = (minimum: string, agent?: Agent) =>
  isAgentVersionAtLeast(resolveConnection(agent)?.systemInfo?.agent?.version, minimum)

/** What a screen is about. All that is asked inside concerns it, unless another server or agent is named. */
export interface ScreenScope {
  agent?: string
  server?: ServerId
}
export const screenScope = 'screenScope' as unknown as InjectionKey<ScreenScope>

/** The questions above, asked by a component about its own screen. */
export const questionsIn = (scope: ScreenScope) => {
  const about = (server?: Server, agent?: Agent) => {
    const isElsewhere = !!agent && agent !== scope.agent
    return [server || (isElsewhere ? null : (scope.server ?? null)), agent || scope.agent] as const
  }
  return {
    hasPermission: (permissionKey: string, server?: Server, agent?: Agent) =>
      hasPermission(permissionKey, ...about(server, agent)),
    hasPermissions: (permissionKeys: readonly string[], server?: Server, agent?: Agent) =>
      hasPermissions(permissionKeys, ...about(server, agent)),
    hasAnyPermission: (permissionKeys: readonly string[], server?: Server, agent?: Agent) =>
      hasAnyPermission(permissionKeys, ...about(server, agent)),
    agentIsAtLeast: (minimum: string, agent?: Agent) => agentIsAtLeast(minimum, agent || scope.agent),
  }
}

/** The rights on the component's own screen, and the version test of its agent. Call it in `setup`. */
export const usePermissions = () => questionsIn(inject(screenScope, {}))
