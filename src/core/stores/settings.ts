import { computed, ref } from 'vue'
import { defineStore } from 'pinia'
import { resolveRegion, RUSSIAN_CONTENT_SOURCES } from '@/bridge/regions'
import { setLanguage, translate } from '../texts/texts'
import { canEncrypt } from '../values/canEncrypt'
import { usePinAuthStore } from './pinAuth'
import { createPinRecord, isPinRecord, isSixDigits, matchesPinRecord } from './pinRecord'
import {
  defaultPreferences,
  defaultSettings,
  SORT_METHODS,
  type PathIn,
  type Preferences,
  type Settings,
  type SettingsGroup,
  type SortMethod,
  type ValueAt,
} from './settingsDefaults'
import { SETTINGS_KEY, settingsService } from './SettingsService'

export type SettingPath = PathIn<Settings>
type PreferencePath = PathIn<Preferences>

/** Every other change waits for the save button. */
const SAVED_AT_ONCE: SettingPath[] = [
  'appearance.theme',
  'appearance.language',
  'behavior.autoConnect',
  'security.inactivityTimeout',
  'security.autoLockEnabled',
  'security.requirePinOnStartup',
]

/** The catalogues that a change of region makes stale. */
const REGIONAL_CATALOGUES = ['dayz', 'arma_platform']

export const useSettingsStore = defineStore('settings', () => {
  const settings = ref(defaultSettings())
  const preferences = ref(defaultPreferences())
  const isLoaded = ref(false)
  const isDirty = ref(false)
  const lastSaveTime = ref<string | null>(null)
  /** Whether there was a PIN, while a change of it is being stored: until then nobody knows whether that holds. */
  const wasPinSet = ref<boolean>()
  /** Whether the agents of this page were asked for their console output. */
  const enableStdoutAtStart = ref(false)

  let loading: Promise<void> | undefined

  /** Loads once, however many callers need the settings at start-up. */
  function initialize() {
    return (loading ??= load())
  }

  async function load() {
    try {
      const stored = await settingsService.loadSettings()
      settings.value = stored.settings
      preferences.value = stored.preferences
      enableStdoutAtStart.value = stored.settings.advanced.enableStdout
      await loadRegionFromHost()
      isDirty.value = false
      globalThis.addEventListener?.('storage', takeOthersChanges)
      console.log('[Settings] Initialized successfully')
    } catch (cause) {
      console.error('[Settings] Failed to initialize:', cause)
    }
    isLoaded.value = true
  }

  /** Another manager or page has saved its settings. */
  function takeOthersChanges({ key }: StorageEvent) {
    if (key !== SETTINGS_KEY) return
    const { language } = settings.value.appearance
    settingsService.takeStored({ settings: settings.value, preferences: preferences.value })
    if (settings.value.appearance.language !== language) void setLanguage(settings.value.appearance.language)
  }

  /** The host's file wins over the page's record; it can complete the set-up but never undo it. */
  async function loadRegionFromHost() {
    if (!globalThis.desktopAPI) return
    try {
      const { operatingRegion, setupCompleted } = await globalThis.desktopAPI.appSettings.get()
      if (operatingRegion) {
        // With the same region, the record holds the source that the operator has chosen since.
        const isNew = settings.value.region.operatingRegion !== operatingRegion
        settings.value.region.operatingRegion = operatingRegion
        const region = resolveRegion(operatingRegion)
        if (region && isNew) settings.value.advanced.contentSource = region.contentSource
        console.log('[Settings] Region loaded from file:', operatingRegion)
      }
      if (setupCompleted === true) {
        settings.value.region.setupCompleted = true
        console.log('[Settings] Setup already completed')
      }
      if (!operatingRegion) _applyRegionHint()
    } catch (cause) {
      console.error('[Settings] Failed to load app settings from file:', cause)
    }
  }

  /** Pre-selects the region of an operator who chose its content host before there were regions. */
  function _applyRegionHint() {
    if (!RUSSIAN_CONTENT_SOURCES.includes(settings.value.advanced.contentSource)) return
    settings.value.region.operatingRegion = 'russia'
    console.log('[Settings] Region hint: pre-selecting russia from legacy content source')
  }

  async function setOperatingRegion(id: string) {
    const region = resolveRegion(id)
    if (!region) throw new Error(`Unknown operating region: ${id}`)

    settings.value.region.operatingRegion = id
    settings.value.region.setupCompleted = true
    settings.value.advanced.contentSource = region.contentSource
    isDirty.value = true
    if (globalThis.desktopAPI) {
      await globalThis.desktopAPI.appSettings.set({ operatingRegion: id, setupCompleted: true })
      saveInBackground()
    } else await save()

    const host = globalThis.exfunctions
    const reply = await host?.setOperatingRegion(id)
    if (reply?.success === false) throw new Error(reply.error)

    // The host fetches what it lacks, so neither of these is worth a failure.
    for (const catalogue of REGIONAL_CATALOGUES) await host?.clearModDataCache(catalogue).catch(() => {})
    await host?.setContentSource(region.contentSource).catch(() => {})
    console.log(`[Settings] Operating region set to "${id}" contentSource: ${region.contentSource}`)
  }

  function updateSetting<P extends SettingPath>(path: P, value: ValueAt<Settings, P>) {
    setAt(settings.value, path, value)
    isDirty.value = true
    if (path === 'appearance.language') void setLanguage(value as string)
    if (SAVED_AT_ONCE.includes(path)) saveInBackground()
  }

  function updatePreference<P extends PreferencePath>(path: P, value: ValueAt<Preferences, P>) {
    setAt(preferences.value, path, value)
    touchPreferences()
  }

  function touchPreferences() {
    preferences.value.lastModified = new Date().toISOString()
    isDirty.value = true
  }

  async function save() {
    isDirty.value = false // what is changed while the host still writes needs a save of its own
    try {
      await settingsService.saveSettings({ settings: settings.value, preferences: preferences.value })
      lastSaveTime.value = new Date().toISOString()
      console.log('[Settings] Saved successfully')
    } catch (cause) {
      isDirty.value = true
      console.error('[Settings] Failed to save:', cause)
      throw cause
    }
  }

  /** After a failure the settings stay marked as unsaved. */
  function saveInBackground() {
    save().catch(() => {})
  }

  /** Restores one group, or everything but the user id. Names that are no group only save. */
  async function resetToDefaults(group?: string) {
    const defaults = await settingsService.getDefaults()
    if (group === undefined) {
      const { userId } = preferences.value
      settings.value = defaults.settings
      preferences.value = { ...defaults.preferences, userId }
    } else if (Object.hasOwn(defaults.settings, group)) {
      const name = group as SettingsGroup
      Object.assign(settings.value, { [name]: defaults.settings[name] })
    }
    isDirty.value = true
    await save()
  }

  function updateTablePreferences(table: string, changes: Record<string, unknown>) {
    const tables = preferences.value.ui.tablePreferences
    tables[table] = { ...tables[table], ...changes }
    preferences.value.ui.lastModified = new Date().toISOString()
    touchPreferences()
  }

  function updateAgentViewPreferences(agent: string, changes: Record<string, unknown>) {
    const agents = preferences.value.workspace.agentViewPreferences
    agents[agent] = { ...agents[agent], ...changes }
    isDirty.value = true
  }

  function dismissNotification(id: string | number) {
    const { notifications } = preferences.value
    if (notifications.dismissedNotifications.includes(id)) return
    notifications.dismissedNotifications.push(id)
    notifications.lastModified = new Date().toISOString()
    touchPreferences()
  }

  /** The caller saves `data` under `filename`. */
  const exportSettings = (format = 'json') =>
    settingsService.exportSettings({ settings: settings.value, preferences: preferences.value }, format)

  async function importSettings(document: unknown) {
    try {
      const imported = await settingsService.validateSettings(document)
      if (!imported.settings && !imported.preferences) throw new Error('Invalid settings data structure')
      if (imported.settings && isPinRecord(imported.settings.security.pin) && !canEncrypt()) {
        // Nobody could unlock a page that can't check the PIN, so it keeps its own.
        imported.settings.security.pin = settings.value.security.pin
      }
      Object.assign(settings.value, imported.settings)
      Object.assign(preferences.value, imported.preferences)
      isDirty.value = true
      await save()
      console.log('[Settings] Imported successfully')
    } catch (cause) {
      console.error('[Settings] Failed to import:', cause)
      throw cause
    }
  }

  function updateServerManagementSetting<N extends keyof Settings['serverManagement']>(
    name: N,
    value: Settings['serverManagement'][N],
  ) {
    if (!Object.hasOwn(settings.value.serverManagement, name)) return
    settings.value.serverManagement[name] = value
    isDirty.value = true
  }

  function setDefaultSortMethod(method: SortMethod) {
    if (SORT_METHODS.includes(method)) updateServerManagementSetting('defaultSortMethod', method)
  }

  /** Resolves once the PIN is stored. The first PIN is asked for at once. */
  async function setPin(pin: string) {
    if (!isSixDigits(pin)) throw new Error(translate('settings.security.pin_validation_error'))
    if (!canEncrypt()) throw new Error(translate('settings.security.pin_insecure_page_error'))

    const isFirst = settings.value.security.pin === null
    const record = await createPinRecord(pin)
    await saveSecurity(
      isFirst
        ? { pin: record, autoLockEnabled: false, inactivityTimeout: 15, requirePinOnStartup: true }
        : { pin: record },
    )
    if (isFirst) {
      usePinAuthStore().isAuthenticated = false // nobody has entered this PIN yet
      await initializePinAuth()
    }
  }

  async function changePin(currentPin: string, newPin: string) {
    if (!(await matchesPin(currentPin))) throw new Error(translate('settings.security.pin_incorrect_error'))
    await setPin(newPin)
  }

  const removePin = () => saveSecurity({ pin: null })

  /** A change that was called failed must not come true at a later start, so the old state is stored in its place. */
  async function saveSecurity(changes: Partial<Settings['security']>) {
    const { security } = settings.value
    const before = Object.fromEntries(Object.keys(changes).map(name => [name, valueAt(security, name)]))
    const take = (values: object) => Object.assign(settings.value.security, values)
    wasPinSet.value = security.pin !== null
    take(changes)
    isDirty.value = true
    try {
      await save()
    } catch (cause) {
      take(before)
      await save().catch(() => {}) // the host tries again what the page holds by then
      throw cause
    } finally {
      wasPinSet.value = undefined
    }
  }

  async function matchesPin(entered: string) {
    const { pin } = settings.value.security
    if (!isSixDigits(entered) || pin === null) return false
    if (isPinRecord(pin)) return matchesPinRecord(entered, pin)
    if (entered !== pin) return false

    if (canEncrypt()) {
      settings.value.security.pin = await createPinRecord(entered)
      isDirty.value = true
      saveInBackground()
    }
    return true
  }

  async function initializePinAuth() {
    try {
      await usePinAuthStore().initialize()
    } catch (cause) {
      console.error('[Settings] Failed to initialize PIN auth:', cause)
    }
  }

  const appearance = computed(() => settings.value.appearance)
  const serverManagement = computed(() => settings.value.serverManagement)
  const security = computed(() => settings.value.security)

  return {
    settings,
    preferences,
    isLoaded,
    isDirty,
    lastSaveTime,
    enableStdoutAtStart,

    getSetting: <P extends SettingPath>(path: P) => valueAt(settings.value, path) as ValueAt<Settings, P>,
    getPreference: <P extends PreferencePath>(path: P) =>
      valueAt(preferences.value, path) as ValueAt<Preferences, P>,
    hasUnsavedChanges: computed(() => isDirty.value),
    currentTheme: computed(() => appearance.value.theme),
    currentLanguage: computed(() => appearance.value.language),
    showSystemMetrics: computed(() => appearance.value.showSystemMetrics),
    showDownloadState: computed(() => appearance.value.showDownloadState),
    alwaysShowDownloadState: computed(() => appearance.value.alwaysShowDownloadState),
    headerStyle: computed(() => appearance.value.headerStyle),
    notificationSettings: computed(() => settings.value.notifications),
    agentSettings: computed(() => settings.value.agents),
    experimentalFeaturesEnabled: computed(() => settings.value.advanced.enableExperimentalFeatures),
    getTablePreferences: (table: string) => preferences.value.ui.tablePreferences[table] ?? {},
    serverManagementSettings: serverManagement,
    isCustomOrderingEnabled: computed(() => serverManagement.value.enableCustomOrdering),
    shouldSyncWithDashboard: computed(() => serverManagement.value.syncWithDashboard),
    defaultSortMethod: computed(() => serverManagement.value.defaultSortMethod),
    isDragDropEnabled: computed(() => serverManagement.value.enableDragDrop),
    securitySettings: security,
    currentPin: computed(() => security.value.pin),
    isPinSet: computed(() => wasPinSet.value ?? security.value.pin !== null),
    hideIpAddresses: computed(() => settings.value.privacy.hideIpAddresses === true),
    hidePasswords: computed(() => settings.value.privacy.hidePasswords === true),
    pinTimeoutSettings: computed(() => {
      const { inactivityTimeout, autoLockEnabled, requirePinOnStartup } = security.value
      return { inactivityTimeout, autoLockEnabled, requirePinOnStartup }
    }),
    operatingRegion: computed(() => settings.value.region.operatingRegion ?? null),
    isSetupComplete: computed(() => settings.value.region.setupCompleted === true),
    isRegionConfigured: computed(() => Boolean(settings.value.region.operatingRegion)),
    currentRegionDef: computed(() => resolveRegion(settings.value.region.operatingRegion)),

    initialize,
    _applyRegionHint,
    setOperatingRegion,
    updateSetting,
    updatePreference,
    save,
    resetToDefaults,
    updateTablePreferences,
    updateAgentViewPreferences,
    dismissNotification,
    exportSettings,
    importSettings,
    updateServerManagementSetting,
    setCustomOrderingEnabled: (on: boolean) => updateServerManagementSetting('enableCustomOrdering', on),
    setDashboardSync: (on: boolean) => updateServerManagementSetting('syncWithDashboard', on),
    setDragDropEnabled: (on: boolean) => updateServerManagementSetting('enableDragDrop', on),
    setDefaultSortMethod,
    setPin,
    changePin,
    removePin,
    validatePin: isSixDigits,
    initializePinAuth,
    matchesPin,
  }
})

type Group = Record<string, unknown>

const isGroup = (value: unknown): value is Group => typeof value === 'object' && value !== null

function valueAt(group: object, path: string): unknown {
  return path.split('.').reduce<unknown>((value, name) => (isGroup(value) ? value[name] : undefined), group)
}

function setAt(group: object, path: string, value: unknown) {
  const names = path.split('.')
  const last = names.pop()!
  let target = group as Group
  for (const name of names) {
    if (!isGroup(target[name])) target[name] = {}
    target = target[name] as Group
  }
  target[last] = value
}
