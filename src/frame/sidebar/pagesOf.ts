/*
 * Collects rights, version and developer mode afresh at each call and keeps nothing; while an
 * agent's version is unknown, pages that depend on it aren't offered.
 */
import { hasPermission, serversWith } from '@/core/access/permissions'
import { getConnection } from '@/core/connections/registry'
import { useManagerStore } from '@/core/stores/manager'
import { offeredPages } from './agentPages'

/** What the sidebar offers of an agent now. */
export const pagesOf = (agent: string) =>
  offeredPages({
    may: key => hasPermission(key, null, agent),
    hasOwnServers: serversWith('server.view', agent).length > 0,
    version: getConnection(agent)?.systemInfo?.agent?.version,
    isDeveloper: useManagerStore().debugModesStatus,
  })
