import { askAgent } from '../asking/askAgent'
import { askThroughLoss } from '../asking/askThroughLoss'
import { awaitDownload, type DownloadEnd, type DownloadWait } from '../downloads/awaitDownload'
import type { Answer, Failure, Sent } from '../protocol/envelope'
import type { ModId } from '../protocol/mods'
import { HOUR } from '../values/time'
import { isItemDownloaded, isUnregisteredModReply } from './modReply'

/** Steps of the installation of a mod, as the agent needs them. A lost connection only delays them. */

const itemOf = (id: ModId, source: 'steam' | 'umod' = 'steam') =>
  source === 'steam' ? { entity_id: Number(id), type: source } : { entity_id: id }

function hasWhole(reply: Answer<'mod'>): boolean | Failure {
  if (reply.status === 'ok') return isItemDownloaded(reply)
  return isUnregisteredModReply(reply) ? false : reply
}

/** Whether the agent's repository has the whole item. */
export const isModDownloaded = async (agent: string, id: ModId, source?: 'steam' | 'umod') =>
  hasWhole(await askAgent(agent, 'mod', itemOf(id, source)))

export type FetchEnd = { end: DownloadEnd } | { end: 'notAccepted'; failure: Failure }

interface FetchOptions extends Pick<DownloadWait, 'begun' | 'beginMs' | 'stillMs'> {
  /** Called once the agent has taken the request. */
  began?: () => void
  /** How long the agent may be away before it takes the request; for ever, if that isn't said. */
  absenceMs?: number
}

/** Has the agent download an item that its repository lacks. */
export async function fetchMod(
  agent: string,
  request: Sent<'download_mod'>,
  { began, absenceMs, ...wait }: FetchOptions = {},
): Promise<FetchEnd> {
  const { entity_id: id, source } = request
  const known = await askThroughLoss(agent, 'mod', itemOf(id, source), undefined, absenceMs)
  if (hasWhole(known) === true) return { end: 'done' }
  const ask = async () => {
    const reply = await askThroughLoss(agent, 'download_mod', request, undefined, absenceMs)
    // An agent that is slow to answer may have begun all the same.
    return reply.status === 'error' && reply.error !== 'expired' ? reply : undefined
  }
  const failure = await ask()
  if (failure) return { end: 'notAccepted', failure }
  began?.()
  const isThere = () => isModDownloaded(agent, id, source)
  // Agents list only what comes from Steam; the rest has to be asked for.
  const pace = source && { beginMs: HOUR / 2, pauseMs: 2_000 }
  const key = `mod_${source ?? 'steam'}-${id}`
  return { end: await awaitDownload(agent, { key, isThere, askAgain: ask, ...pace, ...wait }) }
}

/** Puts a mod on a server. One that is there already is a success; else the refusal is returned. */
export async function installMod(
  agent: string,
  request: Sent<'install_mod'>,
  absenceMs?: number,
): Promise<{ failure?: Failure; wasThere?: boolean }> {
  const reply = await askThroughLoss(agent, 'install_mod', request, HOUR, absenceMs)
  if (reply.status === 'ok') return {}
  const wasThere = reply.error === 'mod-error' && /already installed/i.test(String(reply.details))
  return wasThere ? { wasThere } : { failure: reply }
}

/**
 * Takes a mod off a server, however long the agent is away; what it refuses is returned. Asked again after a lost
 * connection, it also refuses what it has done already: then only its list tells.
 */
export async function removeFromServer(
  agent: string,
  server: string,
  id: ModId,
): Promise<(Failure & { wasRepeated: boolean }) | undefined> {
  const reply = await askThroughLoss(agent, 'remove_mod', { server, entity_id: id })
  return reply.status === 'ok' ? undefined : reply
}
