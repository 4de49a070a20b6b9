import type { DownloadProgress, DownloadRecord } from '../protocol/downloads'

/** A Steam download of an agent, with the rates that the header shows. */
export interface ActiveDownload {
  state: 'queued' | 'downloading' | 'completed'
  /** The operator has cancelled it in this window. */
  isCancelled?: boolean
  /** In milliseconds since 1970, like `lastUpdate`. */
  startDate: number
  lastUpdate: number
  /** The Steam content server in use. */
  steamCacheServer?: string
  type: string
  content: string
  /** In bytes: what had come already when the download was first heard of. It says nothing about the rates. */
  loadedBefore?: number
  /** A percentage of -1 means that the agent has told none yet. */
  progress: DownloadProgress
  /** In bytes per second: since the start, and over the last sample. */
  calculated: {
    effectiveDownloadRate: number
    currentDownloadRate: number
    _ioSkipZeroPending: boolean
  }
}

/** Agents report in bursts; a sample over less time would jump. */
const SHORTEST_SAMPLE_S = 0.35

/** Of one whose start was seen, nothing was loaded before. */
export const newDownload = (
  type: string,
  content: string,
  now: number,
  loadedBefore?: number,
): ActiveDownload => ({
  state: 'queued',
  startDate: now,
  lastUpdate: now,
  type,
  content,
  loadedBefore,
  progress: {
    percentage: -1,
    file_percentage: -1,
    data: { total: 0, downloaded: 0 },
    files: { total: 0, downloaded: 0 },
  },
  calculated: { effectiveDownloadRate: 0, currentDownloadRate: 0, _ioSkipZeroPending: false },
})

export function takeProgress(download: ActiveDownload, progress: DownloadProgress, now: number) {
  const { calculated } = download
  const downloaded = progress.data?.downloaded ?? 0
  // Less than before was loaded anew while nobody heard of it.
  if (progress.data?.downloaded !== undefined)
    download.loadedBefore = Math.min(download.loadedBefore ?? downloaded, downloaded)
  const { loadedBefore = 0 } = download
  const before = Math.max(download.progress.data?.downloaded ?? 0, loadedBefore)
  const sampleS = (now - download.lastUpdate) / 1000
  const runningS = (now - download.startDate) / 1000

  if (sampleS >= SHORTEST_SAMPLE_S) {
    const rate = Math.max(0, downloaded - before) / sampleS
    // One sample without progress is the agent catching its breath: the rate shown stays for it.
    const isPause = rate === 0 && calculated.currentDownloadRate > 0 && !calculated._ioSkipZeroPending
    if (!isPause) calculated.currentDownloadRate = rate
    calculated._ioSkipZeroPending = isPause
  }
  calculated.effectiveDownloadRate = runningS > 0 ? Math.max(0, downloaded - loadedBefore) / runningS : 0
  download.lastUpdate = now
  download.progress = progress
}

/** What names a download in an agent's list; nothing when the agent left out what is needed. */
export function identifyDownload({ type, id, identifier, content, title }: DownloadRecord) {
  const name = [id, identifier, content, title].find(
    value => value !== undefined && value !== null && value !== '',
  )
  if (!type || name === undefined) return undefined
  return { key: `${type}-${name}`, type, content: String(name) }
}
