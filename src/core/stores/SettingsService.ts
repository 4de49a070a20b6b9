import { mergeEdits } from '../editing/differences'
import { isPlainObject } from '../values/isPlainObject'
import { isPinRecord, isSixDigits } from './pinRecord'
import {
  defaultPreferences,
  defaultSettings,
  wholeMinutes,
  type Preferences,
  type Settings,
  type SettingsGroup,
} from './settingsDefaults'

export const SETTINGS_KEY = 'velmora_manager_settings'
const PREFERENCES_KEY = 'velmora_manager_preferences'
const BACKUP_KEY = 'velmora_manager_backup'
const VERSION = '1.0.0'

/** `serverManagement` describes this computer's lists, so it never comes from a document. */
const IMPORTED_GROUPS = [
  'appearance',
  'behavior',
  'notifications',
  'agents',
  'performance',
  'advanced',
  'region',
  'security',
  'privacy',
] as const satisfies SettingsGroup[]

const PREFERENCE_GROUPS = [
  'workspace',
  'ui',
  'filters',
  'notifications',
  'shortcuts',
  'developer',
  'backups',
] as const satisfies (keyof Preferences)[]

type Plain = Record<string, unknown>

interface SettingsData {
  settings: Settings
  preferences: Preferences
}

type ImportedSettings = Omit<Settings, 'serverManagement'>

const now = () => new Date().toISOString()

/** The records of the `settings` store in the page's local storage, their backup, import and export. */
export class SettingsService {
  /** As this page last read or wrote it. What differs from it in the storage, another manager has changed. */
  private known?: SettingsData

  async loadSettings(): Promise<SettingsData> {
    try {
      const stored = this.readStored()
      this.known = this.cloneValue(stored)
      return stored
    } catch (cause) {
      console.error('[SettingsService] Failed to load settings:', cause)
      return this.getDefaults()
    }
  }

  private readStored(): SettingsData {
    const stored = read(SETTINGS_KEY)
    return {
      settings: withSoundLock(
        replaceBrokenGroups(this.mergeWithDefaults(stored, defaultSettings()), defaultSettings()),
      ),
      preferences: this.completePreferences(read(PREFERENCES_KEY)),
    }
  }

  /** Brings what another manager has stored into the given settings; their own changes stay. */
  takeStored(data: SettingsData) {
    if (!this.known) return
    const stored = this.readStored()
    const takePart = <Part extends keyof SettingsData>(part: Part, key: string) => {
      if (read(key) === null) return // nobody has stored it yet
      Object.assign(
        data[part],
        mergeEdits({ base: this.known![part], mine: this.cloneValue(data[part]), theirs: stored[part] }),
      )
      this.known![part] = this.cloneValue(stored[part])
    }
    takePart('settings', SETTINGS_KEY)
    takePart('preferences', PREFERENCES_KEY)
  }

  /**
   * Resolves once everything is kept for the next start. Takes `backups.lastBackup` of the given preferences along, so
   * that it is stored with them.
   */
  async saveSettings(data: SettingsData): Promise<true> {
    try {
      this.takeStored(data)
      if (data.preferences.backups.autoBackupPreferences === true) await this.createBackup(data)
      // The settings last: a PIN must not count when the rest could not be written.
      const isWritten =
        write(PREFERENCES_KEY, { ...data.preferences, lastModified: now() }) &&
        write(SETTINGS_KEY, data.settings)
      if (!isWritten) throw new Error('Failed to save some settings')
      this.known = this.cloneValue(data)
      await globalThis.hostIpc?.whenStored()
      return true
    } catch (cause) {
      console.error('[SettingsService] Failed to save settings:', cause)
      throw cause
    }
  }

  async getUserPreferences(): Promise<Preferences> {
    try {
      const stored = read(PREFERENCES_KEY)
      if (isPlainObject(stored) && stored.userId) return this.completePreferences(stored)
      const fresh = this.freshPreferences()
      await this.saveUserPreferences(fresh)
      return fresh
    } catch (cause) {
      console.error('[SettingsService] Failed to load user preferences:', cause)
      return this.freshPreferences()
    }
  }

  async saveUserPreferences(preferences: Preferences): Promise<true> {
    try {
      if (!write(PREFERENCES_KEY, { ...preferences, lastModified: now() }))
        throw new Error('Failed to save some settings')
      return true
    } catch (cause) {
      console.error('[SettingsService] Failed to save user preferences:', cause)
      throw cause
    }
  }

  async getDefaults(): Promise<SettingsData> {
    return { settings: defaultSettings(), preferences: this.freshPreferences() }
  }

  /** The parts that the document has, complete and ready to replace the current ones. */
  async validateSettings(
    document: unknown,
  ): Promise<{ settings?: ImportedSettings; preferences?: Preferences }> {
    try {
      if (!isPlainObject(document)) throw new Error('The document is not an object')
      return {
        ...(document.settings ? { settings: this.validateSettingsStructure(document.settings) } : {}),
        ...(document.preferences
          ? { preferences: this.validatePreferencesStructure(document.preferences) }
          : {}),
      }
    } catch (cause) {
      console.error('[SettingsService] Validation failed:', cause)
      throw new Error('Invalid settings data structure', { cause })
    }
  }

  validateSettingsStructure(settings: unknown): ImportedSettings {
    if (!isPlainObject(settings)) throw new Error('The settings are not an object')
    const defaults = defaultSettings()
    const groups = IMPORTED_GROUPS.map(group => [group, overlay(defaults[group], settings[group])])
    return withSoundLock(Object.fromEntries(groups) as ImportedSettings)
  }

  validatePreferencesStructure(preferences: unknown): Preferences {
    if (!isPlainObject(preferences)) throw new Error('The preferences are not an object')
    const defaults = defaultPreferences()
    const groups = PREFERENCE_GROUPS.map(group => [group, overlay(defaults[group], preferences[group])])
    return {
      ...defaults,
      ...(Object.fromEntries(groups) as Pick<Preferences, (typeof PREFERENCE_GROUPS)[number]>),
      userId: textOr(preferences.userId, defaults.userId),
      version: textOr(preferences.version, defaults.version),
    }
  }

  exportSettings({ settings, preferences }: SettingsData, format = 'json') {
    const types: Record<string, string> = { json: 'application/json', yaml: 'text/yaml' }
    const extension = format.toLowerCase()
    const mimeType = Object.hasOwn(types, extension) ? types[extension] : undefined
    if (!mimeType) {
      const failure = new Error(`Unsupported export format: ${format}`)
      console.error('[SettingsService] Export failed:', failure)
      throw failure
    }
    return {
      // Every JSON text is a YAML document as well.
      data: JSON.stringify({ settings, preferences, exportedAt: now(), version: VERSION }, null, 2),
      filename: `velmora-manager-settings-${this.formatDateForFilename()}.${extension}`,
      mimeType,
    }
  }

  async createBackup({ settings, preferences }: SettingsData): Promise<boolean> {
    try {
      const backup = { settings, preferences, backupCreatedAt: now(), version: VERSION }
      if (!write(BACKUP_KEY, backup)) throw new Error('The backup could not be written')
      preferences.backups.lastBackup = now()
      return true
    } catch (cause) {
      console.error('[SettingsService] Backup creation failed:', cause)
      return false
    }
  }

  async restoreFromBackup(): Promise<SettingsData> {
    const backup = read(BACKUP_KEY) as SettingsData | null
    if (!backup) {
      const failure = new Error('No backup found')
      console.error('[SettingsService] Backup restoration failed:', failure)
      throw failure
    }
    return { settings: backup.settings, preferences: backup.preferences }
  }

  cloneValue<T>(value: T): T {
    if (Array.isArray(value)) return value.map(item => this.cloneValue(item)) as T
    if (!isPlainObject(value)) return value
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, this.cloneValue(item)])) as T
  }

  /** Stored fields win, at any depth; a stored list replaces the default list whole. */
  mergeWithDefaults<T>(value: unknown, defaults: T): T {
    const merged = (isPlainObject(defaults) ? this.cloneValue(defaults) : {}) as Plain
    if (!isPlainObject(value)) return merged as T
    for (const [name, item] of Object.entries(value)) {
      if (name === '__proto__') continue // a field of this name would not be one
      merged[name] = isPlainObject(item) ? this.mergeWithDefaults(item, merged[name]) : this.cloneValue(item)
    }
    return merged as T
  }

  generateUserId() {
    return `user_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`
  }

  formatDateForFilename() {
    return now().replace(/[:.]/g, '-').slice(0, 19)
  }

  private freshPreferences(): Preferences {
    return {
      ...defaultPreferences(),
      userId: this.generateUserId(),
      lastModified: now(),
    }
  }

  /** Without a user id the stored preferences are older than this form, or not ours: they get a new one. */
  private completePreferences(stored: unknown): Preferences {
    const known = isPlainObject(stored) && stored.userId
    const renewed = { userId: this.generateUserId(), version: VERSION, lastModified: now() }
    const preferences = known ? stored : { ...(isPlainObject(stored) ? stored : {}), ...renewed }
    return replaceBrokenGroups(
      this.mergeWithDefaults(preferences, defaultPreferences()),
      defaultPreferences(),
    )
  }
}

export const settingsService = new SettingsService()

const textOr = <T>(value: unknown, otherwise: T) =>
  typeof value === 'string' && value !== '' ? value : otherwise

/** One level deep: a nested object of the document is taken whole. */
const overlay = <T extends object>(defaults: T, group: unknown): T =>
  isPlainObject(group) ? { ...defaults, ...group } : defaults

/** A record edited by hand may hold a text where a group belongs; no reader could cope with that. */
function replaceBrokenGroups<T extends object>(value: T, defaults: T): T {
  for (const name of Object.keys(defaults) as (keyof T)[])
    if (isPlainObject(defaults[name]) && !isPlainObject(value[name])) value[name] = defaults[name]
  return value
}

/** A PIN that nothing could ever match would lock the operator out for good. */
function withSoundLock<T extends Pick<Settings, 'security'>>(settings: T): T {
  const { pin, inactivityTimeout } = settings.security
  if (!isPinRecord(pin) && !isSixDigits(pin)) settings.security.pin = null
  settings.security.inactivityTimeout = Number.isFinite(inactivityTimeout)
    ? wholeMinutes(inactivityTimeout)
    : defaultSettings().security.inactivityTimeout
  return settings
}

function read(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch (cause) {
    console.error(`[SettingsService] Failed to read ${key}:`, cause)
    return null
  }
}

function write(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch (cause) {
    console.error(`[SettingsService] Failed to write ${key}:`, cause)
    return false
  }
}
