/*
 * Keeps settings as one JSON object on disk and offers them to the host and, through channel
 * answers, to the page. Nothing is cached: a read parses the file anew, and a merge lays its
 * changes over what it has just read. Failed reads yield an empty object, whereas failed writes
 * throw to the caller.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import type { AppSettings } from '@/bridge/channels'
import type { Answers } from './channels'
import { isMissing } from './files'

export type AppSettingsFile = ReturnType<typeof createAppSettings>

/**
 * The host's settings file. Each change reads, alters and replaces it without a pause between, so that changes
 * never overtake each other and the closing window still gets its bounds written.
 */
export function createAppSettings(path: string) {
  function readAppSettings(): AppSettings {
    try {
      const content: unknown = JSON.parse(readFileSync(path, 'utf8'))
      // Arrays and null also have the type "object", so they are ruled out by name; the values
      // inside go unchecked.
      if (content !== null && typeof content === 'object' && !Array.isArray(content)) return content
      throw new Error('The file holds no object')
    } catch (cause) {
      if (!isMissing(cause)) console.warn('[appSettingsStore] readAppSettings failed:', cause)
      return {}
    }
  }

  function writeAppSettings(settings: AppSettings) {
    // Lying in the same folder, it can be renamed over the target without crossing file systems.
    const temporary = `${path}.${randomUUID()}.tmp`
    try {
      writeFileSync(temporary, JSON.stringify(settings, null, 2), { mode: 0o600 })
      renameSync(temporary, path)
    } catch (cause) {
      rmSync(temporary, { force: true })
      throw cause
    }
  }

  // Merging is shallow: {a: {x: 1}, b: 2} changed by {a: {y: 3}} becomes {a: {y: 3}, b: 2}. A key
  // set to undefined vanishes from the file, since JSON.stringify omits it.
  const mergeAppSettings = (changes: AppSettings) => writeAppSettings({ ...readAppSettings(), ...changes })

  const getAppSetting = async <K extends keyof AppSettings>(key: K): Promise<AppSettings[K] | null> =>
    readAppSettings()[key] ?? null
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

  return { answers, readAppSettings, writeAppSettings, mergeAppSettings, getAppSetting, setAppSetting }
}
