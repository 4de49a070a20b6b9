import { inject, type InjectionKey } from 'vue'
import { resolveConnection } from '@/core/connections/registry'
import type { ServerId } from '@/core/protocol/servers'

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

/** The view of one server provides it: what is asked inside concerns that server, unless another one is named. */
export interface ServerPermissionScope {
  id?: Server
}
export const serverPermissionScope = 'serverPermissionScope' as unknown as InjectionKey<ServerPermissionScope>

export const serverInScope = (serverId?: Server, scope?: ServerPermissionScope | null): Server =>
  serverId || scope?.id || null

/** The same three questions, asked from inside a component. Call it in `setup`. */
export function usePermissions() {
  const scope = inject(serverPermissionScope, null)
  return {
    hasPermission: (permissionKey: string, serverId?: Server, agent?: Agent) =>
      hasPermission(permissionKey, serverInScope(serverId, scope), agent),
    hasPermissions: (permissionKeys: readonly string[], serverId?: Server, agent?: Agent) =>
      hasPermissions(permissionKeys, serverInScope(serverId, scope), agent),
    hasAnyPermission: (permissionKeys: readonly string[], serverId?: Server, agent?: Agent) =>
      hasAnyPermission(permissionKeys, serverInScope(serverId, scope), agent),
  }
}
