import { computed } from 'vue'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'

/** Whether files can be opened in other programs here. Which ones, `canEditExternally` says. */
export function useExternalEditing() {
  const featureFlags = useFeatureFlagsStore()
  const settings = useSettingsStore()

  return computed(
    () =>
      !!globalThis.desktopAPI &&
      featureFlags.isEnabled('desktop_native_files') &&
      settings.settings.serverManagement.enableOpenExternal !== false,
  )
}
