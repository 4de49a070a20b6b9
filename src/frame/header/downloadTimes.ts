import type { ActiveDownload } from '@/core/downloads/activeDownload'

type Downloads = ReadonlyMap<string, ActiveDownload>

const isUnderWay = ({ state }: ActiveDownload) => state === 'downloading'

/** The download that the agent is working on: the others wait although they have begun. */
export function liveDownload(downloads: Downloads): string | undefined {
  const [live] = [...downloads]
    .filter(([, download]) => isUnderWay(download))
    .sort(([key, one], [otherKey, other]) => other.lastUpdate - one.lastUpdate || (key < otherKey ? -1 : 1))
  return live?.[0]
}

/** For how long a download has run. Only the live one keeps counting; none for those that wait or are done. */
export function elapsedText(download: ActiveDownload, isLive: boolean, now: number) {
  if (!isUnderWay(download) || !download.startDate) return ''
  const end = isLive ? now : download.lastUpdate
  return formatElapsedMs(Math.max(0, end - download.startDate))
}

/** 42s, 01:05 or 01:00:00. */
export function formatElapsedMs(elapsedMs: number) {
  const seconds = Math.floor(elapsedMs / 1_000)
  if (seconds < 60) return `${seconds}s`
  const parts = [Math.floor(seconds / 60) % 60, seconds % 60]
  if (seconds >= 3_600) parts.unshift(Math.floor(seconds / 3_600))
  return parts.map(part => String(part).padStart(2, '0')).join(':')
}
