/** How much disk the backups of a server will take. */

const LARGE_BACKUP_PATH_BYTES = 1024 ** 3
const FREE_DISK_WARNING_SHARE = 0.25
const LARGE_SHARE_PERCENT = 90
const STARTUP_BACKUPS_PER_DAY = 2
const MINUTES_PER_DAY = 1_440

export interface BackupFootprint {
  /** Of one copy. */
  bytes: number
  count: number
  /** Of all copies. */
  retained: number
  percentOfFree: number
  /** The copies take a good part of the free disk. */
  exceedsFreeDisk: boolean
}

/** Adds up the paths whose sizes are known. */
export function sumBackupPathSizes(paths: readonly string[], sizes: ReadonlyMap<string, number>) {
  const known = paths.flatMap(path => sizes.get(path) ?? [])
  return {
    summed: known.reduce((sum, size) => sum + size, 0),
    known: known.length,
    anyLarge: known.some(size => size >= LARGE_BACKUP_PATH_BYTES),
  }
}

/** How many copies there are once the first one is due to go. */
export function scheduledBackupCopies(intervalMinutes: unknown, keptDays: unknown) {
  const interval = numberOf(intervalMinutes)
  return interval <= 0 ? 1 : Math.max(1, Math.floor((numberOf(keptDays) * MINUTES_PER_DAY) / interval))
}

export const startupBackupCopies = (keptDays: unknown) =>
  Math.max(1, Math.floor(numberOf(keptDays) * STARTUP_BACKUPS_PER_DAY))

export function estimateBackupFootprint({
  bytes,
  count: copies,
  freeDiskBytes,
}: {
  bytes: number
  count: number
  /** 0 when it isn't known. */
  freeDiskBytes: number
}): BackupFootprint {
  const count = Math.max(1, copies)
  const retained = bytes * count
  const percentOfFree = freeDiskBytes > 0 ? Math.round((retained / freeDiskBytes) * 100) : 0
  const exceedsFreeDisk = freeDiskBytes > 0 && retained >= freeDiskBytes * FREE_DISK_WARNING_SHARE
  return { bytes, count, retained, percentOfFree, exceedsFreeDisk }
}

export const isLargeShareOfFreeDisk = (percent: number) => percent >= LARGE_SHARE_PERCENT

const numberOf = (value: unknown) => Number(value) || 0
