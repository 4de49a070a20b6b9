import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { reasonOf } from '@/core/asking/reasonOf'
import { installMod, removeFromServer } from '@/core/mods/installMod'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { translate } from '@/core/texts/texts'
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
  let kept = 0
  const keep = (mod: ArmaModEntry, refusal: Failure) => {
    kept++
    notifyFailure('ViewArmAReforger.messages.modFailedToRemove', refusal, { mod: mod.name })
  }

  const removed: { mod: ArmaModEntry; unanswered?: Failure }[] = []
  for (const mod of mods) {
    const refusal = await removeFromServer(agent, server, mod.id)
    // A mod whose removal wasn't answered may be gone all the same, so it is installed as well.
    if (!refusal || refusal.error === 'expired') removed.push({ mod, unanswered: refusal })
    else keep(mod, refusal)
  }

  const lost: string[] = []
  for (const { mod, unanswered } of removed) {
    const entry = find(mod.id)
    const version = entry?.version || mod.version
    const { failure, wasThere } = await installMod(agent, {
      ...{ entity_id: mod.id, server, server_mod: false, universe: 'arma_platform' },
      ...{ name: entry?.name || mod.name, version, required: mod.required },
    })
    if (failure) lost.push(`${mod.name}: ${mod.id}, v${version ?? '?'} (${reasonOf(failure)})`)
    else if (wasThere && unanswered) keep(mod, unanswered)
  }

  if (!kept && !lost.length)
    return notify({ type: 'success', title: translate('ViewArmAReforger.messages.bulkUpdateSuccess') })
  notify({
    type: 'error',
    title: translate('ViewArmAReforger.messages.bulkUpdateError'),
    text: lost.join('\n'),
    duration: lost.length ? 0 : undefined,
  })
}
