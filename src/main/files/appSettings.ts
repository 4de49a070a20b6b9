import type { AppSettings } from '@/bridge/channels'
import type { Answers } from '../channels'
import { openRecordFile } from './recordFile'

export type AppSettingsFile = ReturnType<typeof createAppSettings>

/** The host's own settings. */
export function createAppSettings(path: string) {
  const {
    read: readAppSettings,
    readIfPossible: readKnownAppSettings,
    write: writeAppSettings,
    merge: mergeAppSettings,
  } = openRecordFile<AppSettings>(path, '[appSettingsStore] readAppSettings failed:')

  const getAppSetting = async <K extends keyof AppSettings>(key: K): Promise<AppSettings[K] | null> =>
    readKnownAppSettings()[key] ?? null
  const setAppSetting = async <K extends keyof AppSettings>(key: K, value: AppSettings[K]) =>
    mergeAppSettings({ [key]: value })

  const answers = {
    'app-settings:get': () => readAppSettings(),
    'app-settings:set'(_from, changes) {
      mergeAppSettings(changes)
      return true
    },
    'app-settings:get-key': (_from, key) => getAppSetting(key),
    'app-settings:set-key'(_from, key, value) {
      mergeAppSettings({ [key]: value })
      return true
    },
  } satisfies Partial<Answers>

  return {
    answers,
    readAppSettings,
    readKnownAppSettings,
    writeAppSettings,
    mergeAppSettings,
    getAppSetting,
    setAppSetting,
  }
}
