import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import { translate } from '@/core/texts/texts'
import { installMod, removeFromServer } from '../core/installMod'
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
  const removed: ArmaModEntry[] = []
  for (const mod of mods) {
    const refusal = await removeFromServer(agent, server, mod.id)
    if (!refusal) removed.push(mod)
    else
      notify({
        type: 'error',
        title: translate('ViewArmAReforger.messages.modFailedToRemove', { mod: mod.name }),
        text: reasonOf(refusal),
      })
  }

  const lost: string[] = []
  for (const { id, name, required, version } of removed) {
    const entry = find(id)
    const { failure } = await installMod(agent, {
      ...{ entity_id: id, server, server_mod: false, universe: 'arma_platform' },
      ...{ name: entry?.name ?? name, version: entry?.version ?? version, required },
    })
    if (failure) lost.push(`${name}: ${id}, v${entry?.version ?? version ?? '?'} (${reasonOf(failure)})`)
  }

  if (removed.length === mods.length && !lost.length)
    return notify({ type: 'success', title: translate('ViewArmAReforger.messages.bulkUpdateSuccess') })
  notify({
    type: 'error',
    title: translate('ViewArmAReforger.messages.bulkUpdateError'),
    text: lost.join('\n'),
    duration: lost.length ? 0 : undefined,
  })
}
