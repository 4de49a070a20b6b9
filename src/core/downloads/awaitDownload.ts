import { isRefused } from '../asking/isRefused'
import { until } from '../asking/until'
import { untilBack } from '../asking/untilBack'
import { getConnection } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import { awakeMs, MINUTE } from '../values/time'
import type { ActiveDownload } from './activeDownload'
import { downloadsOf, readDownloads } from './agentDownloads'

export type DownloadEnd =
  | 'done'
  /** The agent never began it. */
  | 'notStarted'
  /** It made no progress for too long. */
  | 'stalled'
  /** It is over, but the agent never had the whole: most likely it was cancelled. */
  | 'incomplete'
  | 'refused'
  /** Whoever waited no longer does, or the agent was removed. */
  | 'ended'

export interface DownloadWait {
  /** By which the agent's downloads are told apart, such as "mod_steam-1559212036". */
  key: string
  /** Asks the agent whether it has the whole. Needed while it lists no such download. */
  isThere: () => Promise<boolean | Failure>
  /** Answers why the agent won't download it any more. An agent that restarted may have forgotten it. */
  askAgain: () => Promise<Failure | undefined>
  /** Called once the download shows. */
  begun?: () => void
  signal?: AbortSignal
  /** How long the agent may take to begin, how long a download may stand still, and the pause between two questions. */
  beginMs?: number
  stillMs?: number
  pauseMs?: number
}

/** So often the agent may say that it lacks what it no longer downloads: it may still be unpacking. */
const QUESTIONS = 24

/**
 * Waits for a download that an agent has been asked for. While the agent is away the clock stands still, and an answer
 * that didn't come says nothing.
 */
export async function awaitDownload(agent: string, wait: DownloadWait): Promise<DownloadEnd> {
  const { key, isThere, askAgain, begun, signal } = wait
  const { beginMs = 3 * MINUTE, stillMs = 60 * MINUTE, pauseMs = 5_000 } = wait
  const listed = () => downloadsOf(agent).active.get(key)
  const running = () => (listed()?.state === 'completed' ? undefined : listed())
  const isAway = () => !getConnection(agent)?.isAuthenticated
  let hasBegun = false
  let questions = 0
  let wasAway = false
  let isListOld = false
  let isAskedAgain = false
  let standsSince = awakeMs()

  while (!signal?.aborted) {
    if (isAway()) {
      const lostAt = awakeMs()
      await untilBack(agent, undefined, signal)
      if (!getConnection(agent)) return 'ended'
      standsSince += awakeMs() - lostAt
      wasAway = isListOld = true
      continue
    }
    if (isListOld) isListOld = !(await readDownloads(agent))

    if (listed() && !hasBegun) {
      hasBegun = true
      begun?.()
    }
    const download = running()
    if (download) {
      questions = 0
      const before = progressOf(download)
      const hasMoved = await until(() => isAway() || progressOf(running()) !== before, signal, stillMs)
      if (!hasMoved && !signal?.aborted) return 'stalled'
      standsSince = awakeMs()
      continue
    }

    const answer = await isThere()
    if (answer === true) return 'done'
    if (answer === false && wasAway && !isListOld && !isAskedAgain) {
      isAskedAgain = true
      if (await askAgain()) return 'refused'
      hasBegun = false
      questions = 0
      standsSince = awakeMs()
      continue
    }
    if (hasBegun && answer !== false && isRefused(answer)) return 'refused'
    if (hasBegun && answer === false && ++questions >= QUESTIONS) return 'incomplete'
    if (!isAway() && awakeMs() - standsSince >= (hasBegun ? stillMs : beginMs))
      return hasBegun ? 'stalled' : 'notStarted'
    await until(() => isAway() || running(), signal, pauseMs)
  }
  return 'ended'
}

const progressOf = (download?: ActiveDownload) =>
  download && `${download.startDate} ${download.progress.percentage} ${download.progress.data?.downloaded}`
