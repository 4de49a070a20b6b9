import type { DownloadLogEntry } from '@/core/protocol/agentUpkeep'
import { generateUid } from '@/core/values/randomText'

export interface DownloadRow extends DownloadLogEntry {
  /** Names the line: agents give several entries to one operation. */
  _uid: string
}

/** Newest first; those of one moment stay in the agent's order. */
export const downloadRows = (entries: readonly DownloadLogEntry[]): DownloadRow[] =>
  entries
    .map(entry => ({ ...entry, _uid: generateUid() }))
    .sort((one, other) => (other.date ?? 0) - (one.date ?? 0))

const tones = [
  [/completed/, 'tone-ok'],
  [/started/, 'tone-info'],
  [/failed|error/, 'tone-bad'],
  [/queued|pending/, 'tone-warn'],
] as const

export const statusTone = (status = '') => tones.find(([pattern]) => pattern.test(status))?.[1] ?? ''
