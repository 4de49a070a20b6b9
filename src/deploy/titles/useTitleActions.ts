import { onScopeDispose, reactive } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { isRefused } from '@/core/asking/isRefused'
import { reasonOf } from '@/core/asking/reasonOf'
import { until } from '@/core/asking/until'
import { holdAgent } from '@/core/connections/agentWork'
import { getConnection } from '@/core/connections/registry'
import { downloadsOf } from '@/core/downloads/agentDownloads'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { InstallId } from '@/core/protocol/titles'
import { aboutAgent, aboutPart } from '@/core/servers/about'
import type { TextKey } from '@/core/texts/keys'
import { translate } from '@/core/texts/texts'
import { hasTitleUpdate, type TitleBranch } from '@/core/titles/branches'
import { installName } from '@/core/titles/installNames'
import type { useTitles } from '@/core/titles/useTitles'
import { MINUTE, pause } from '@/core/values/time'
import { isUnfinished, judgeDownload, newAwaitedDownload, type AwaitedDownload } from './titleDownload'

const MANIFEST_TIMEOUT_MS = 5_000
const LOOK_MS = 5_000
/** How late the end of a download may be announced. */
const ANNOUNCING_MS = 1_000

type TitleAct = 'download' | 'rebuild' | 'delete'
export type TitleActions = ReturnType<typeof useTitleActions>

type Outcome = keyof typeof looks
const looks = {
  downloadStarted: 'info',
  noUpdateRequired: 'info',
  downloaded: 'success',
  couldNotDownload: 'error',
  rebuildStarted: 'success',
  couldNotRebuild: 'error',
  deleted: 'info',
  cannotDelete: 'error',
  couldNotDelete: 'error',
} as const

/** What was pressed, for messages that can't say whether it was done. */
const acts: Partial<Record<Outcome, TextKey>> = {
  couldNotRebuild: 'TitleListItem.buttons.forceRedownload',
  couldNotDelete: 'TitleListItem.buttons.remove',
}

/** What an operator can do with the titles of an agent, and what is under way for which branch. */
export function useTitleActions(agent: string, titles: ReturnType<typeof useTitles>) {
  const { statusOf, loadStatus, forget } = titles
  const running = reactive(new Map<InstallId, TitleAct>())
  const awaited = new Map<InstallId, AwaitedDownload>()
  /** The connection over which the last status came. */
  let socket: WebSocket | undefined

  function tell(outcome: Outcome, installId: InstallId, failure?: Failure) {
    const key: TextKey = `TitleListItem.notifications.${outcome}`
    const title = installName(installId)
    if (failure?.mayBeDone) {
      const about = aboutPart(agent, title)
      return notifyFailure(key, failure, { about, act: acts[outcome], duration: 0 })
    }
    const text = failure && outcome !== 'cannotDelete' ? reasonOf(failure) : undefined
    notify({
      type: looks[outcome],
      about: aboutAgent(agent),
      title: translate(key, { title }),
      text,
      duration: looks[outcome] === 'error' ? 0 : undefined, // perhaps nobody is there to see it
    })
  }

  function isOutdated(installId: InstallId) {
    const title = titles.titles.value?.find(({ branches }) =>
      branches.some(branch => branch.installId === installId),
    )
    const branch = title?.branches.find(branch => branch.installId === installId)
    return !!title && !!branch && hasTitleUpdate(title, branch, statusOf(installId))
  }

  /** Reads the status and says how awaited downloads have ended. */
  async function refresh() {
    const failure = await loadStatus()
    if (failure) return
    const before = socket
    socket = getConnection(agent)?.websocket
    for (const [installId, download] of awaited) {
      const status = statusOf(installId)
      if (socket !== before) download.announced = undefined // its end may have been missed
      if (status.downloading) {
        download.hasBegun = true
        // One that is cancelled is listed no more while the agent still ends it.
        download.announced = downloadsOf(agent).active.get(`title-${installId}`) ?? download.announced
      }
      if (download.hasBegun && download.isUnanswered) {
        download.isUnanswered = false
        tell('downloadStarted', installId)
      }
      if (status.locked && download.quietSince) download.quietSince = Date.now()
      if (status.downloading || !isUnfinished(download)) judge(installId, download)
      else void pause(ANNOUNCING_MS).then(() => judge(installId, download))
    }
  }

  function judge(installId: InstallId, download: AwaitedDownload) {
    if (awaited.get(installId) !== download) return // it has ended meanwhile
    const outcome = judgeDownload(download, statusOf(installId), isOutdated(installId), Date.now())
    if (outcome) end(installId, outcomes[outcome])
  }

  /** Whoever began a download is told how it ended, also when the screen that reads the status was left meanwhile. */
  async function followToEnd() {
    while (awaited.size && getConnection(agent)) {
      await refresh()
      await pause(LOOK_MS)
    }
  }
  onScopeDispose(() => void followToEnd())

  function end(installId: InstallId, outcome: Outcome, failure?: Failure) {
    awaited.delete(installId)
    running.delete(installId)
    tell(outcome, installId, failure)
  }

  /** Downloads a branch, or looks for an update of it. */
  async function download(title: string, { name, installId }: TitleBranch) {
    if (running.has(installId)) return
    const download = newAwaitedDownload(statusOf(installId), Date.now())
    running.set(installId, 'download')
    awaited.set(installId, download)
    void holdAgent(
      agent,
      until(() => !running.has(installId) || !getConnection(agent)),
    )
    const reply = await askAgent(
      agent,
      'request_title_manifest',
      { title, branch: name },
      MANIFEST_TIMEOUT_MS,
    )
    if (reply.status === 'error' && reply.error === 'unsent') return end(installId, 'couldNotDownload', reply)
    const refusal = reply.status === 'error' && isRefused(reply) ? reply : undefined
    if (!refusal) download.quietSince = Date.now()
    download.isUnanswered = reply.status === 'error' && !refusal
    await refresh()
    if (awaited.get(installId) !== download) return // it has ended meanwhile

    const { downloading, downloaded, locked } = statusOf(installId)
    download.quietSince ??= Date.now()
    if (refusal && !downloading && !locked) end(installId, 'couldNotDownload', refusal)
    // What is installed is still being compared with the newest build.
    else if (reply.status === 'ok' && (downloading || !downloaded)) tell('downloadStarted', installId)
  }

  async function rebuild(installId: InstallId) {
    if (running.has(installId)) return
    running.set(installId, 'rebuild')
    const reply = await askAgent(agent, 'title_rebuild', { title: installId }, 10 * MINUTE)
    running.delete(installId)
    if (reply.status === 'ok') tell('rebuildStarted', installId)
    else tell('couldNotRebuild', installId, reply)
    void refresh()
  }

  async function remove(installId: InstallId) {
    if (running.has(installId)) return
    running.set(installId, 'delete')
    const reply = await askAgent(agent, 'title_remove', { title: installId }, 10 * MINUTE)
    running.delete(installId)
    // Without an answer it may be gone; the agent's list brings back what is still there.
    if (reply.status === 'ok' || reply.mayBeDone) forget(installId)
    if (reply.status === 'ok') tell('deleted', installId)
    else tell(reply.error === 'title-error' ? 'cannotDelete' : 'couldNotDelete', installId, reply)
    void refresh()
  }

  return { running, statusOf, refresh, download, rebuild, remove }
}

const outcomes = {
  downloaded: 'downloaded',
  current: 'noUpdateRequired',
  failed: 'couldNotDownload',
} as const
