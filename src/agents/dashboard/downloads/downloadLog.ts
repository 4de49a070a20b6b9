import type { DownloadLogEntry } from '@/core/protocol/agentUpkeep'
import { generateUid } from '@/core/values/randomText'

export interface DownloadRow extends DownloadLogEntry {
  /** Names the line: agents give several entries to one operation. */
  _uid: string
}

const PER_PAGE = 15

/** Newest first; those of one moment stay in the agent's order. */
export const downloadRows = (entries: readonly DownloadLogEntry[]): DownloadRow[] =>
  entries
    .map(entry => ({ ...entry, _uid: generateUid() }))
    .sort((one, other) => (other.date ?? 0) - (one.date ?? 0))

/** One page of a list, from 1, and where it lies in the list. A list that has become shorter gives its last page. */
export function pageOf<Row>(rows: readonly Row[], wanted: number) {
  const page = Math.max(Math.min(wanted, Math.ceil(rows.length / PER_PAGE)), 1)
  const before = (page - 1) * PER_PAGE
  return {
    page,
    rows: rows.slice(before, before + PER_PAGE),
    start: rows.length ? before + 1 : 0,
    end: Math.min(before + PER_PAGE, rows.length),
    hasPrevious: page > 1,
    hasNext: page * PER_PAGE < rows.length,
  }
}

const tones = [
  [/completed/, 'tone-ok'],
  [/started/, 'tone-info'],
  [/failed|error/, 'tone-bad'],
  [/queued|pending/, 'tone-warn'],
] as const

export const statusTone = (status = '') => tones.find(([pattern]) => pattern.test(status))?.[1] ?? ''
