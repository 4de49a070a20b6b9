import { computed } from 'vue'
import { useSettingsStore, type SettingPath } from '@/core/stores/settings'
import type { Settings, ValueAt } from '@/core/stores/settingsDefaults'

/** One of the manager's settings, for the control that edits it. The rest of the page follows at once. */
export function useSetting<Path extends SettingPath>(path: Path) {
  const settings = useSettingsStore()
  return computed({
    get: (): ValueAt<Settings, Path> => settings.getSetting(path),
    set: value => settings.updateSetting(path, value),
  })
}
