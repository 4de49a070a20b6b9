import { normalizeOneTimeSchedule } from '@/core/schedules/schedules'
import type { BackupSettings } from '@/core/protocol/servers'
import { formatChosen } from '@/core/texts/dates'
import type { TextKey } from '@/core/texts/keys'
import { startupBackupPaths } from './backupPathCoverage'

/** When and how the agent wipes a server. */
export interface StorageWipe {
  enabled?: boolean
  /**
   * With `cron` six fields, seconds first. Else one local date and time, such as "2026-01-05T04:00", in the zone of
   * the machine on which the manager runs. Empty when nothing is chosen.
   */
  schedule?: string
  cron?: boolean
  dayz?: { flag?: string }
  rust?: { flag?: string; fixed_seed?: number; seed_update?: boolean }
  preprocessing?: { stop_server?: boolean; create_backup?: boolean }
  postprocessing?: { start_server?: boolean; disable_after_wipe?: boolean }
}

/** Brings the date of a one-time wipe into the form that agents take. */
export function normalizeStorageWipeSchedule(wipe: StorageWipe) {
  if (!wipe.cron && wipe.schedule) wipe.schedule = normalizeOneTimeSchedule(wipe.schedule)
}

/** The schedule as an operator reads it: a cron expression as it is, a date in words. */
export function formatWipeScheduleForDisplay(schedule: unknown): string {
  if (typeof schedule !== 'string' || !schedule) return '—'
  const text = schedule.trim()
  const isDate = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d)?$/.test(text) && !Number.isNaN(Date.parse(text))
  return isDate ? formatChosen(text) : text
}

/** Both a wipe on demand and one by schedule need these settings. */
export const isWipeReady = (wipe: StorageWipe | undefined) =>
  !!wipe?.enabled && typeof wipe.schedule === 'string' && wipe.schedule.trim() !== ''

/** Why the backup that is to be made before a wipe would not exist, or hold nothing. */
export function findBackupObstacle(
  wipe: StorageWipe | undefined,
  backups: BackupSettings | undefined,
): TextKey | undefined {
  if (!(wipe?.preprocessing?.create_backup ?? true)) return undefined
  if (!backups?.enabled) return 'ServerBackups.alerts.notEnabledHint'
  return startupBackupPaths(backups).length ? undefined : 'ServerSettings.backups.documentation'
}
