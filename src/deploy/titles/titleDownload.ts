import type { TitleStatus } from '@/core/protocol/titles'

/** A download or update that was asked for and whose end the operator waits for. */
export interface AwaitedDownload {
  /** As it was at the request. */
  version: TitleStatus['version']
  wasInstalled: boolean
  /** In milliseconds since 1970. */
  since: number
  /** When the agent, which has answered or won't any more, was last seen at work on it. */
  quietSince?: number
  /** The agent was seen downloading. */
  hasBegun: boolean
  /** As the agent announces it; nothing where it doesn't, or where the end may have been missed. */
  announced?: Readonly<{ state: string }>
  /** It didn't answer the request, so the operator hears of the download only once it has begun. */
  isUnanswered?: boolean
}

/** An agent that has shown nothing of a download for so long won't begin it any more. */
const PATIENCE_MS = 60_000
/** The same for one that has the title, when a newer build is known. */
const BEGINNING_MS = 5_000

export const newAwaitedDownload = ({ version, downloaded }: TitleStatus, now: number): AwaitedDownload => ({
  version,
  wasInstalled: downloaded === true,
  since: now,
  hasBegun: false,
})

/** The agent has announced it, but not yet that the whole has come. */
export const isUnfinished = ({ announced }: AwaitedDownload) =>
  announced !== undefined && announced.state !== 'completed'

/**
 * How it ended; undefined while that is open. "current" means that there was nothing to download. `isOutdated` tells
 * whether the catalogue offers another build than the installed one.
 */
export function judgeDownload(
  awaited: AwaitedDownload,
  status: TitleStatus,
  isOutdated: boolean,
  now: number,
) {
  if (status.downloading || status.locked) return undefined
  const isNew = status.downloaded && (!awaited.wasInstalled || status.version !== awaited.version)
  if (isNew) return 'downloaded'
  // An update that broke off leaves the old build. Where the catalogue knows no newer one, only the agent tells.
  const isWhole = status.downloaded && !isOutdated && !isUnfinished(awaited)
  if (awaited.hasBegun) return isWhole ? 'downloaded' : 'failed'
  if (status.downloaded) {
    const patienceMs = isOutdated ? BEGINNING_MS : 0
    return now - (awaited.quietSince ?? Infinity) >= patienceMs ? 'current' : undefined
  }
  return now - awaited.since > PATIENCE_MS ? 'failed' : undefined
}
