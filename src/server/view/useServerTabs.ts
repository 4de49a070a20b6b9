/*
 * Derives the open tabs from the operator's permissions, the server's title, the agent's version,
 * a feature flag and a setting. The list is computed, so it follows changes in these, and the
 * shown tab is chosen from the current list.
 */
import { computed, type Ref } from 'vue'
import { hasPermission } from '@/core/access/permissions'
import { getConnection } from '@/core/connections/registry'
import type { ServerRecord } from '@/core/protocol/servers'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'
import { useTab } from '@/frame/widgets/useTab'
import { openTabs } from './tabGates'

/** Which tabs the operator may open, and the one that is shown. */
export function useServerTabs(agent: string, server: string, record: Readonly<Ref<ServerRecord>>) {
  const settings = useSettingsStore()
  const featureFlags = useFeatureFlagsStore()

  const connection = computed(() => getConnection(agent))
  /** Until the agent has told them, nothing is known to be forbidden. */
  const arePermissionsKnown = computed(() => Array.isArray(connection.value?.permissions))
  const tabs = computed(() => {
    // Undefined while the connection or its system information is absent; the flag check and the
    // tab rules get it in that state too.
    const agentVersion = connection.value?.systemInfo?.agent?.version
    return openTabs({
      may: permission => hasPermission(permission, server, agent),
      title: record.value.title,
      agentVersion,
      managesPlugins: featureFlags.isAvailable('preview_1_1_40_oxide_harmony_mod_management', agentVersion),
      showsExperiments: settings.settings.advanced.enableExperimentalFeatures,
    })
  })
  const shownTab = useTab(() => tabs.value, 'ServerOverview')
  // No tabs with permissions still undefined gives false; no tabs with an empty array of
  // permissions gives true.
  const isForbidden = computed(() => arePermissionsKnown.value && tabs.value.length === 0)

  return { tabs, shownTab, isForbidden }
}
