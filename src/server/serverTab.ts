import type { ServerRecord } from '@/core/protocol/servers'
import type { TitleFeatures } from '@/core/protocol/titles'

/**
 * What every tab of a server gets. A tab is made anew when another server is opened, so `agent` and `server` never
 * change; the record is replaced every few seconds. Permissions asked for inside a tab concern this server.
 *
 * A tab may emit `open-settings`, with the setting to show, and `refresh-server`. It may expose `hasUnsavedChanges`,
 * which the operator is then asked about before the server starts.
 */
export interface ServerTabProps {
  /** The agent's label. */
  agent: string
  /** The server's id. */
  server: string
  serverData: ServerRecord
  /** What the agent can do for the game; false when it didn't say. */
  availableFeatures: TitleFeatures | false
}

/** The settings that other screens lead to. */
export type SoughtSetting =
  'backupKeepTime' | 'backupPaths' | 'scheduledBackupPaths' | 'logPatterns' | 'storageWipe'

export interface ServerTabExposed {
  hasUnsavedChanges?: boolean
  /** Of the settings: brings one of them into sight. */
  seek?: (setting: SoughtSetting) => void
}
