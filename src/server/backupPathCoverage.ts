import type { BackupSettings } from '@/core/protocol/servers'

/** From this agent version on, scheduled backups can have paths of their own. */
export const INTERVAL_PATHS_SINCE = '1.1.49'

/** Which kinds of backups would hold nothing, because they have no paths. */
export interface BackupPathCoverage {
  startup: boolean
  scheduled: boolean
  /** Backups are on, but made by hand alone. */
  manual: boolean
  any: boolean
}

export function computeBackupPathCoverage(
  backups: BackupSettings | undefined,
  supportsIntervalPaths: boolean,
): BackupPathCoverage {
  const hasPaths = startupBackupPaths(backups).length > 0
  const hasScheduledPaths = scheduledBackupPaths(backups, supportsIntervalPaths).length > 0

  const isOn = !!backups?.enabled
  const hasStartup = !!backups?.at_startup
  const hasScheduled = Number(backups?.interval) > 0
  const startup = isOn && hasStartup && !hasPaths
  const scheduled = isOn && hasScheduled && !hasScheduledPaths
  const manual = isOn && !hasStartup && !hasScheduled && !hasPaths
  return { startup, scheduled, manual, any: startup || scheduled || manual }
}

/** What backups at the start of a server and those made by hand hold. */
export const startupBackupPaths = (backups: BackupSettings | undefined) => nonEmptyPathList(backups?.filelist)

/** Scheduled backups may have paths of their own. */
export function scheduledBackupPaths(backups: BackupSettings | undefined, supportsIntervalPaths: boolean) {
  const own = supportsIntervalPaths ? nonEmptyPathList(backups?.interval_backups_paths) : []
  return own.length > 0 ? own : startupBackupPaths(backups)
}

/** A damaged record holds a text in place of the list; it names no path to rely on. */
export const nonEmptyPathList = (paths: unknown): string[] =>
  Array.isArray(paths) ? paths.filter(path => String(path ?? '').trim() !== '') : []
