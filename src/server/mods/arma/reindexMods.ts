import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { installMod, removeFromServer } from '@/core/mods/installMod'
import { versionsDiffer } from '@/core/mods/modIds'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { isPlainObject } from '@/core/values/isPlainObject'
import { tellEnd } from '../core/modWork'
import { readArmaMods, type ArmaModEntry } from './armaMods'

/** After so many, the next mod would most likely be lost too, and the rest stays as it is. */
const MOST_FAILURES_IN_A_ROW = 2

/**
 * Brings mods to the versions of the catalogue: each is removed and installed again before the next one, since somebody may
 * start the server meanwhile. What is wrong in the end is named for as long as the operator needs to mend it.
 */
export async function reindexMods(
  agent: string,
  server: string,
  mods: readonly ArmaModEntry[],
  find: (id: string) => WorkshopCatalogEntry | undefined,
) {
  const versionOf = (mod: ArmaModEntry) => find(mod.id)?.version || mod.version
  const faults: string[] = []
  const keep = (mod: ArmaModEntry, refusal: Failure) => {
    const text = translate('ViewArmAReforger.messages.modFailedToRemove', { mod: mod.name })
    faults.push(`${text}: ${reasonOf(refusal)}`)
  }

  const doubtful: { mod: ArmaModEntry; reason: Failure; isGone: boolean }[] = []
  const rest = [...mods]
  for (let failures = 0; rest.length && failures < MOST_FAILURES_IN_A_ROW;) {
    const mod = rest.shift()!
    const present = await readMods(agent, server)
    if (present && !present.some(({ id }) => id === mod.id)) continue // somebody has removed it meanwhile
    const refusal = await removeFromServer(agent, server, mod.id)
    // A mod whose removal wasn't answered may be gone all the same, so it is installed as well.
    if (refusal && !refusal.wasRepeated && !refusal.mayBeDone) {
      keep(mod, refusal)
      continue
    }
    const { failure, wasThere } = await installMod(agent, {
      entity_id: mod.id,
      server,
      server_mod: false,
      universe: 'arma_platform',
      name: find(mod.id)?.name || mod.name,
      version: versionOf(mod),
      required: mod.required,
    })
    const reason = failure ?? (wasThere ? refusal : undefined)
    if (reason) doubtful.push({ mod, reason, isGone: !!failure })
    failures = reason ? failures + 1 : 0
  }

  // Where an answer is missing, or came before the work was done, only the list tells.
  const now = doubtful.length ? await readMods(agent, server) : undefined
  for (const { mod, reason, isGone } of doubtful) {
    const entry = now?.find(({ id }) => id === mod.id)
    if (entry && !versionsDiffer(entry.version, versionOf(mod))) continue
    if (now ? entry : !isGone) keep(mod, reason)
    else faults.push(`${mod.name}: ${mod.id}, v${versionOf(mod) ?? '?'} (${reasonOf(reason)})`)
  }

  if (rest.length)
    faults.push(translate('ViewArmAReforger.messages.bulkUpdateStopped', { count: rest.length }))
  const outcome = faults.length ? 'bulkUpdateError' : 'bulkUpdateSuccess'
  const title = translate(`ViewArmAReforger.messages.${outcome}`)
  tellEnd(aboutServer(agent, server), title, { ok: 0, faults })
}

async function readMods(agent: string, server: string): Promise<ArmaModEntry[] | undefined> {
  const reply = await askThroughLoss(agent, 'server_gameconfig_read', { server })
  const content = reply.status === 'ok' ? reply.parameters?.content : undefined
  return isPlainObject(content) ? readArmaMods(content) : undefined
}
