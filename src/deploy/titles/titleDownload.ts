import type { TitleStatus } from '@/core/protocol/titles'

/** A download or update that was asked for and whose end the operator waits for. */
export interface AwaitedDownload {
  /** As it was at the request. */
  version: TitleStatus['version']
  wasInstalled: boolean
  /** In milliseconds since 1970. */
  since: number
  /** The agent has answered, or won't any more. */
  isAnswered: boolean
  /** The agent was seen downloading. */
  hasBegun: boolean
}

/** An agent that has shown nothing of a download for so long won't begin it any more. */
const PATIENCE_MS = 60_000

export const newAwaitedDownload = ({ version, downloaded }: TitleStatus, now: number): AwaitedDownload => ({
  version,
  wasInstalled: downloaded === true,
  since: now,
  isAnswered: false,
  hasBegun: false,
})

/** How it ended; undefined while that is open. "current" means that there was nothing to download. */
export function judgeDownload(awaited: AwaitedDownload, status: TitleStatus, now: number) {
  if (status.downloading || status.locked) return undefined
  const isNew = status.downloaded && (!awaited.wasInstalled || status.version !== awaited.version)
  if (isNew) return 'downloaded'
  if (awaited.hasBegun) {
    // An update that broke off leaves the old build. Agents that tell no build leave that open.
    return status.downloaded && status.version === undefined ? 'downloaded' : 'failed'
  }
  if (status.downloaded) return awaited.isAnswered ? 'current' : undefined
  return now - awaited.since > PATIENCE_MS ? 'failed' : undefined
}
