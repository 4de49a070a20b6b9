import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'

/** Whether files can be opened in other programs here. Which ones, `canEditExternally` says. */
export const isExternalEditingOffered = () =>
  !!globalThis.desktopAPI &&
  useFeatureFlagsStore().isEnabled('desktop_native_files') &&
  useSettingsStore().settings.serverManagement.enableOpenExternal !== false
