import { isRefused } from '@/core/asking/isRefused'
import { getConnection } from '@/core/connections/registry'
import { downloadsOf } from '@/core/downloads/agentDownloads'
import type { Failure } from '@/core/protocol/envelope'
import type { InstallId, TitleStatus } from '@/core/protocol/titles'
import { translate } from '@/core/texts/texts'
import { titleInstallId } from '@/core/titles/branches'
import { awakeMs, pause } from '@/core/values/time'
import { askDuringRun } from './askDuringRun'
import { failure } from './failures'
import type { Tell } from './tell'

const MANIFEST_TIMEOUT_MS = 5_000
/** What an agent needs to begin a download. */
const BEGINNING_MS = 5_000
const POLL_MS = 2_000
/** How long an agent may show no download after it was seen, between its end and the files being there. */
const GAP_MS = 10_000
/** How long a download may make no progress. */
const STILL_MS = 10 * 60_000

/** Makes sure that the agent has a branch of a title. */
export async function provideTitle(
  agent: string,
  title: string,
  branch: string,
  tell: Tell,
): Promise<Failure | undefined> {
  const installId = titleInstallId(title, branch)
  tell(translate('ServerDeploy.run.checkingTitle'))
  const status = await readStatus(agent, installId)
  if ('error' in status) {
    // Whoever may deploy needn't have the right to read this: the agent itself knows whether it has the title.
    return isRefused(status) ? undefined : status
  }
  if (!status.downloaded) {
    const start = () => startDownload(agent, title, branch, tell)
    if (status.downloading) tell(translate('ServerDeploy.run.alreadyDownloading'))
    const refusal = status.downloading ? undefined : await start()
    const fault = refusal ?? (await waitForTitle(agent, installId, start, tell))
    if (fault) return fault
  }
  tell(translate('ServerDeploy.run.titleReady'))
  return undefined
}

/** Agents may answer a request late or with an error and download all the same, so what they then do decides. */
async function startDownload(agent: string, title: string, branch: string, tell: Tell) {
  tell(translate('ServerDeploy.run.startingDownload'))
  const reply = await askDuringRun(agent, 'request_title_manifest', { title, branch }, MANIFEST_TIMEOUT_MS)
  await pause(BEGINNING_MS)
  const status = await readStatus(agent, titleInstallId(title, branch))
  if ('error' in status) return status
  if (status.downloading || status.downloaded || status.locked) return undefined
  return reply.status === 'error' && reply.error !== 'expired'
    ? reply
    : failure(translate('ServerDeploy.run.downloadNotStarted'))
}

async function waitForTitle(
  agent: string,
  installId: InstallId,
  startAgain: () => Promise<Failure | undefined>,
  tell: Tell,
): Promise<Failure | undefined> {
  const socketOf = () => getConnection(agent)?.websocket
  const socket = socketOf()
  let hasStartedAgain = false
  let shownAt = awakeMs()
  let movedAt = awakeMs()
  let before: unknown
  for (;;) {
    const askedAt = awakeMs()
    const status = await readStatus(agent, installId)
    if ('error' in status && status.error !== 'expired') return status
    // While the agent is away, its download isn't late.
    const awayMs = Math.max(0, awakeMs() - askedAt - POLL_MS)
    shownAt += awayMs
    movedAt += awayMs

    if (!('error' in status)) {
      if (status.downloaded) return undefined
      const { percentage, data } = downloadsOf(agent).active.get(`title-${installId}`)?.progress ?? {}
      tell(translate('ServerDeploy.run.downloading'), percentage && percentage > 0 ? percentage : undefined)
      if (before !== (data?.downloaded ?? percentage)) movedAt = awakeMs()
      before = data?.downloaded ?? percentage
      if (status.downloading || status.locked) shownAt = awakeMs()
      else if (socketOf() !== socket && !hasStartedAgain) {
        // An agent that was away may have restarted and forgotten the download.
        hasStartedAgain = true
        const refusal = await startAgain()
        if (refusal) return refusal
        shownAt = movedAt = awakeMs()
      }
    }
    if (awakeMs() - shownAt > GAP_MS)
      return failure(translate('ServerDeploy.run.downloadFailed', { installId }))
    if (awakeMs() - movedAt > STILL_MS)
      return failure(translate('ServerDeploy.run.downloadTimeout', { installId }))
    await pause(POLL_MS)
  }
}

async function readStatus(agent: string, installId: InstallId): Promise<TitleStatus | Failure> {
  const reply = await askDuringRun(agent, 'titles_status', {})
  if (reply.status !== 'ok') return reply
  return reply.titles?.find(({ title }) => title === installId) ?? {}
}
