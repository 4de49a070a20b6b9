import { askAgent } from '@/core/asking/askAgent'
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { awaitDownload, type DownloadEnd } from '@/core/downloads/awaitDownload'
import type { Failure, Sent } from '@/core/protocol/envelope'
import type { ModDetails, ModId } from '@/core/protocol/mods'
import { translate } from '@/core/texts/texts'
import { HOUR } from '@/core/values/time'

/** Steps of the installation of a mod, as the agent needs them. A lost connection only delays them. */

/** Whether the agent's repository has the whole item. */
export async function isModDownloaded(
  agent: string,
  id: ModId,
  source: 'steam' | 'umod' = 'steam',
): Promise<boolean | Failure> {
  const item = source === 'steam' ? { entity_id: Number(id), type: source } : { entity_id: id }
  const reply = await askAgent(agent, 'mod', item)
  return reply.status === 'ok' ? hasWhole(reply.parameters?.details) : reply
}
const hasWhole = (details?: ModDetails | string) =>
  typeof details === 'object' && ['true', '1'].includes(String(details?.downloaded))

export type FetchEnd = { end: DownloadEnd } | { end: 'notAccepted'; failure: Failure }

/** Has the agent download an item that its repository lacks. */
export async function fetchMod(
  agent: string,
  request: Sent<'download_mod'>,
  { began, begun }: { began?: () => void; begun?: () => void } = {},
): Promise<FetchEnd> {
  const { entity_id: id, source } = request
  const isThere = () => isModDownloaded(agent, id, source)
  if ((await isThere()) === true) return { end: 'done' }
  const reply = await askThroughLoss(agent, 'download_mod', request)
  // An agent that is slow to answer may have begun all the same.
  if (reply.status === 'error' && reply.error !== 'expired') return { end: 'notAccepted', failure: reply }
  began?.()
  // Agents list only what comes from Steam; the rest has to be asked for.
  const pace = source && { beginMs: HOUR / 2, pauseMs: 2_000 }
  return {
    end: await awaitDownload(agent, { key: `mod_${source ?? 'steam'}-${id}`, isThere, begun, ...pace }),
  }
}

/** Why an item didn't come into the repository; nothing when it did. */
export function fetchFailure(fetched: FetchEnd, title: string): string | undefined {
  switch (fetched.end) {
    case 'done':
      return undefined
    case 'notAccepted':
      return `Failed to start download for ${title}: ${reasonOf(fetched.failure)}`
    case 'notStarted':
      return `Download did not start for ${title} (timeout or tracking error)`
    case 'stalled':
      return `${title} download timed out`
    case 'incomplete':
      return `${title} download finished unclear — mod not marked downloaded`
    default:
      return `${title} failed to download`
  }
}

/** Puts a mod on a server. One that is there already is a success; else the refusal is returned. */
export async function installMod(
  agent: string,
  request: Sent<'install_mod'>,
): Promise<{ failure?: Failure; wasThere?: boolean }> {
  const reply = await askThroughLoss(agent, 'install_mod', request, HOUR)
  if (reply.status === 'ok') return {}
  const wasThere = reply.error === 'mod-error' && /already installed/i.test(String(reply.details))
  return wasThere ? { wasThere } : { failure: reply }
}

export const installFailure = (failure: Failure, title: string) =>
  /no subitems/i.test(failure.details)
    ? translate('ViewPzomboid.messages.subitemsMissing', { title })
    : translate('ViewPzomboid.messages.modInstallFailed', { title, error: reasonOf(failure) })

/** Takes a mod off a server, however long the agent is away; what it refuses is returned. */
export async function removeFromServer(
  agent: string,
  server: string,
  id: ModId,
): Promise<Failure | undefined> {
  const reply = await askThroughLoss(agent, 'remove_mod', { server, entity_id: id })
  // Asked again after a lost connection, the agent refuses what it has done already.
  return reply.status === 'ok' || reply.wasRepeated ? undefined : reply
}

/** Runs what it is given in that order, a few at a time. */
export function createPool(limit: number) {
  const waiting: (() => void)[] = []
  let running = 0
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (running < limit) running++
    else await new Promise<void>(begin => waiting.push(begin))
    try {
      return await task()
    } finally {
      const begin = waiting.shift()
      if (begin) begin()
      else running--
    }
  }
}
