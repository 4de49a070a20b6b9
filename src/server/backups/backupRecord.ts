import type { BackupRecord, BackupTarget } from '@/core/protocol/backups'
import { DAY } from '@/core/values/time'

/** One backup as a line of the list. */
export interface BackupLine {
  id: string
  /** In ms since 1970. */
  time: number
  files: number
  folders: number
  /** As it is stored. */
  sizeBytes: number
  /** Where it is stored: "local" or the id of a backup target. */
  location: string
  record: BackupRecord
}

/** The id is also the time of creation. */
export function lineOf(record: BackupRecord): BackupLine {
  const { target_type, target, backup_entries = [] } = record.info ?? {}
  const folders = backup_entries.filter(({ is_folder }) => is_folder === true).length
  const isLocal = !target_type || target_type === 'local'
  return {
    id: String(record.id),
    time: Number.parseInt(String(record.id), 10),
    files: backup_entries.length - folders,
    folders,
    sizeBytes: backup_entries.reduce((sum, { compressed_size }) => sum + Number(compressed_size ?? 0), 0),
    location: isLocal ? 'local' : target || target_type,
    record,
  }
}

/**
 * The ticked backups without those that the newest page shows to be gone: the answer to their deletion was lost, or others
 * have deleted them. With `isWhole` there is no further page.
 */
export function withoutGone<Id extends string | number>(
  ticked: readonly Id[],
  newest: readonly BackupLine[],
  isWhole: boolean,
) {
  const oldest = isWhole ? -Infinity : Math.min(...newest.map(({ time }) => time))
  return ticked.filter(id => Number(id) < oldest || newest.some(backup => backup.id === String(id)))
}

/** The agent keeps backups for some days and deletes them on the last. */
export const isCloseToDelete = (ms: number, keepDays: unknown, now: number) =>
  keepDays !== undefined && keepDays !== null && (now - ms) / DAY >= Number(keepDays) - 1

/** What the screen needs of a backup target. Its credentials go no further than the answer that brings them. */
type TargetFacts = Pick<BackupTarget, 'id' | 'type' | 'bucket' | 'endpoint'>

export const factsOf = ({ id, type, bucket, endpoint }: BackupTarget): TargetFacts => ({
  id,
  type,
  bucket,
  endpoint,
})

/** Names for the files of a backup, each as it is stored. */
export const fileNamesOf = ({ id, info }: BackupRecord, count: number): string[] =>
  Array.from({ length: count }, (_, place) => {
    const entry = info?.backup_entries?.[place]
    const path = entry?.backup_filepath || entry?.original_filepath || ''
    return path.split(/[\\/]+/).findLast(name => name !== '') ?? `backup-${id}-${place}.zip`
  })
