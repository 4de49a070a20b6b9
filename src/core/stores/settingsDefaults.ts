import { defaultOperatingRegion } from '@/bridge/regions'
import type { PinRecord } from './pinRecord'

/** What a fresh manager starts with, what a reset restores and what an import is laid over. */
export const defaultSettings = () => ({
  appearance: {
    /** "dark", "light" or "auto"; the page is dark with all three. */
    theme: 'dark',
    compactMode: false,
    showSystemMetrics: true,
    showDownloadState: true,
    /** When off, the header shows the download indicator only while downloads run. */
    alwaysShowDownloadState: true,
    headerStyle: 'default',
    sidebarCollapsed: false,
    language: 'en',
  },
  behavior: {
    autoConnect: true,
    defaultAgent: null as string | null,
    autoRefreshInterval: 30,
    confirmations: { serverActions: true, userDeletion: true, modRemoval: true },
  },
  notifications: {
    enabled: true,
    position: 'top-right',
    duration: 5000,
    types: { serverEvents: true, downloadProgress: true, userActions: true, systemAlerts: true },
  },
  agents: {
    connectionTimeout: 15000,
    reconnectAttempts: 3,
    healthCheckInterval: 60,
    showOfflineAgents: true,
  },
  performance: {
    enableVirtualScrolling: true,
    maxLogLines: 10000,
    chartDataPoints: 100,
  },
  advanced: {
    debugMode: false,
    logLevel: 'info',
    enableExperimentalFeatures: false,
    customCSSEnabled: false,
    /** Asks agents for their console output. */
    enableStdout: false,
    /** Host name that the workshop catalogues come from. */
    contentSource: defaultOperatingRegion.contentSource,
  },
  region: {
    operatingRegion: null as string | null,
    setupCompleted: false,
  },
  serverManagement: {
    enableCustomOrdering: false,
    /** The custom order is the one of the server dashboard, not one of the sidebar's own. */
    syncWithDashboard: false,
    defaultSortMethod: 'alphabetical' as SortMethod,
    enableDragDrop: true,
    sidebarOrderingEnabled: false,
    enableOpenExternal: true,
    displayOngoingOperations: true,
  },
  security: {
    /** Earlier versions stored the six digits themselves; they become a record when they first match. */
    pin: null as PinRecord | string | null,
    /** In minutes, 1 to 120. */
    inactivityTimeout: 15,
    autoLockEnabled: false,
    requirePinOnStartup: true,
  },
  privacy: {
    hideIpAddresses: false,
    hidePasswords: false,
  },
})

/** The PIN lock waits a whole number of minutes, 1 to 120. */
export const wholeMinutes = (minutes: number) => Math.min(120, Math.max(1, Math.round(minutes)))

export const SORT_METHODS = ['alphabetical', 'creation', 'custom'] as const
export type SortMethod = (typeof SORT_METHODS)[number]

export type Settings = ReturnType<typeof defaultSettings>
export type SettingsGroup = keyof Settings

type Entries = Record<string, unknown>

export const defaultPreferences = () => ({
  userId: null as string | null,
  lastModified: null as string | null,
  version: '1.0.0',
  workspace: {
    lastActiveAgent: null as string | null,
    agentViewPreferences: {} as Record<string, Entries>,
  },
  ui: {
    gridViewMode: 'comfortable',
    tablePreferences: {} as Record<string, Entries>,
    customColors: { primary: null as string | null, secondary: null as string | null },
  } as {
    gridViewMode: string
    tablePreferences: Record<string, Entries>
    customColors: { primary: string | null; secondary: string | null }
    lastModified?: string
  },
  filters: { serverList: {} as Entries, userList: {} as Entries, modList: {} as Entries },
  notifications: { dismissedNotifications: [], muteUntil: {} } as {
    dismissedNotifications: (string | number)[]
    muteUntil: Entries
    lastModified?: string
  },
  shortcuts: { keyBindings: {} as Entries, quickActions: [] as unknown[] },
  developer: {
    showDevTools: false,
    consoleFilters: ['error', 'warn', 'info'],
    apiRequestLogging: false,
  },
  backups: {
    autoBackupPreferences: true,
    exportFormat: 'json',
    lastBackup: null as string | null,
  },
})

export type Preferences = ReturnType<typeof defaultPreferences>

/** Names one value inside `Group`, such as `appearance.theme`; a whole group counts as well. */
export type PathIn<Group> = {
  [Name in keyof Group & string]:
    | Name
    | (NonNullable<Group[Name]> extends readonly unknown[]
        ? never
        : Group[Name] extends Record<string, unknown>
          ? `${Name}.${PathIn<Group[Name]>}`
          : never)
}[keyof Group & string]

export type ValueAt<Group, Path extends string> = Path extends keyof Group
  ? Group[Path]
  : Path extends `${infer Name}.${infer Rest}`
    ? Name extends keyof Group
      ? ValueAt<Group[Name], Rest>
      : unknown
    : unknown
