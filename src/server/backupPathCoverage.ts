import type { ServerProcess } from '@/core/protocol/servers'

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
  backups: ServerProcess['backups'],
  supportsIntervalPaths: boolean,
): BackupPathCoverage {
  const common = filled(backups?.filelist)
  const ownScheduled = supportsIntervalPaths ? filled(backups?.interval_backups_paths) : []
  const scheduledPaths = ownScheduled.length > 0 ? ownScheduled : common

  const isOn = backups?.enabled === true
  const hasStartup = backups?.at_startup === true
  const hasScheduled = Number(backups?.interval) > 0
  const startup = isOn && hasStartup && common.length === 0
  const scheduled = isOn && hasScheduled && scheduledPaths.length === 0
  const manual = isOn && !hasStartup && !hasScheduled && common.length === 0
  return { startup, scheduled, manual, any: startup || scheduled || manual }
}

/** A damaged record holds a text in place of the list; it names no path to rely on. */
const filled = (paths: unknown) =>
  Array.isArray(paths) ? paths.filter(path => String(path ?? '').trim() !== '') : []
