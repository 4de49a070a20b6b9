import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { reasonOf } from '@/core/asking/reasonOf'
import { installMod, removeFromServer } from '@/core/mods/installMod'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { tellEnd } from '../core/modWork'
import type { ArmaModEntry } from './armaMods'

/**
 * Brings mods to the versions of the catalogue: each is removed, then all are installed again. A mod that is gone in the
 * end is named for as long as the operator needs to put it back.
 */
export async function reindexMods(
  agent: string,
  server: string,
  mods: readonly ArmaModEntry[],
  find: (id: string) => WorkshopCatalogEntry | undefined,
) {
  const kept: string[] = []
  const keep = (mod: ArmaModEntry, refusal: Failure) => {
    const text = translate('ViewArmAReforger.messages.modFailedToRemove', { mod: mod.name })
    kept.push(`${text}: ${reasonOf(refusal)}`)
  }

  const removed: { mod: ArmaModEntry; unanswered?: Failure }[] = []
  for (const mod of mods) {
    const refusal = await removeFromServer(agent, server, mod.id)
    // A mod whose removal wasn't answered may be gone all the same, so it is installed as well.
    if (!refusal || refusal.wasRepeated || refusal.error === 'expired')
      removed.push({ mod, unanswered: refusal })
    else keep(mod, refusal)
  }

  const lost: string[] = []
  for (const { mod, unanswered } of removed) {
    const entry = find(mod.id)
    const version = entry?.version || mod.version
    const { failure, wasThere } = await installMod(agent, {
      entity_id: mod.id,
      server,
      server_mod: false,
      universe: 'arma_platform',
      name: entry?.name || mod.name,
      version,
      required: mod.required,
    })
    if (failure) lost.push(`${mod.name}: ${mod.id}, v${version ?? '?'} (${reasonOf(failure)})`)
    else if (wasThere && unanswered) keep(mod, unanswered)
  }

  const faults = [...lost, ...kept]
  const outcome = faults.length ? 'bulkUpdateError' : 'bulkUpdateSuccess'
  const title = translate(`ViewArmAReforger.messages.${outcome}`)
  tellEnd(aboutServer(agent, server), title, { ok: 0, faults })
}
