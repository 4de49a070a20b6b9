import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { fetchMod, installMod, removeFromServer } from '@/core/mods/installMod'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ServerModEntry } from '@/core/protocol/servers'
import { translate } from '@/core/texts/texts'
import { fetchFailure } from '../core/installFailures'
import type { SharedMod } from '../core/shareCodes'
import { keyOf } from '../core/useLoadOrder'
import { dropOn, groupOf } from './loadOrder'

/**
 * Puts a shared list on a server, in place of the mods in `former`, one after the other. It tells of each mod that didn't
 * come, and in the end how many did. True when all came.
 */
export async function importMods(
  agent: string,
  server: string,
  {
    former,
    mods,
    skipped,
  }: { former: readonly ServerModEntry[]; mods: readonly SharedMod[]; skipped: number },
): Promise<boolean> {
  if (former.length) notify({ type: 'info', title: translate('ViewDayZ.messages.clearingExistingMods') })
  for (const { mod_id: mod } of former) {
    const refusal = await removeFromServer(agent, server, mod)
    if (refusal) notifyFailure('ViewDayZ.messages.modFailedToRemove', refusal, { mod })
  }

  notify({ type: 'info', title: translate('ViewDayZ.messages.importingMods', { count: mods.length }) })
  const missing: string[] = []
  const miss = ({ mod_id: id, title }: SharedMod, reason: string) => {
    missing.push(title === String(id) ? title : `${title} (${id})`)
    notify({ type: 'error', title: reason })
  }
  for (const mod of mods) {
    const { mod_id: modId, title, level, server_mod = false } = mod
    const fetched = fetchFailure(await fetchMod(agent, { entity_id: modId }), title)
    if (fetched) {
      miss(mod, fetched)
      continue
    }
    const { failure } = await installMod(agent, {
      ...{ entity_id: modId, server, server_mod, universe: 'steam', name: title },
    })
    if (failure) {
      const error = reasonOf(failure)
      miss(mod, translate('ViewSteamWorkshop.messages.shareModlistModFailed', { modId, error }))
      continue
    }
    if (level === undefined) continue
    const change = { server, entity_id: modId, hierarchy: level, server_mod }
    const reply = await askThroughLoss(agent, 'mod_change', change)
    if (reply.status === 'error') notifyFailure('ViewDayZ.messages.failedToUpdateMod', reply, { modId })
  }

  await putInOrder(agent, server, mods)

  const failed = missing.length
  const ok = mods.length - failed
  if (!failed)
    notify({ type: 'success', title: translate('ViewDayZ.messages.importCompleted', { count: ok }) })
  else
    notify({
      type: ok ? 'warning' : 'error',
      title: translate('ViewSteamWorkshop.messages.shareModlistPartial', { ok, failed, skipped }),
      text: missing.join('\n'),
      duration: 0,
    })
  return !failed
}

/**
 * Agents count the places of server mods in more than one way, so only their list tells whether the order came over. A
 * mod that stands wrong is moved as a drag would move it.
 */
async function putInOrder(agent: string, server: string, shared: readonly SharedMod[]) {
  const order = shared
    .filter(({ level }) => level !== undefined)
    .toSorted((one, other) => one.level! - other.level!)
    .map(({ mod_id: id }) => String(id))
  const rankOf = ({ mod_id: id }: ServerModEntry) => order.indexOf(String(id))
  const read = async () => {
    const reply = await askThroughLoss(agent, 'server', { server })
    return (reply.status === 'ok' && reply.server?.mods) || []
  }

  let mods = order.length ? await read() : []
  for (const isServerMod of [false, true]) {
    const imported = () => groupOf(mods, isServerMod).filter(mod => rankOf(mod) >= 0)
    const wanted = imported().toSorted((one, other) => rankOf(one) - rankOf(other))
    for (const [place, mod] of wanted.entries()) {
      const target = imported()[place]
      if (!target || keyOf(target) === keyOf(mod)) continue
      const { isIn, ...change } = dropOn(mods, mod, target)
      await askThroughLoss(agent, 'mod_change', { server, entity_id: mod.mod_id, ...change })
      mods = await read()
      if (isIn(mods)) continue
      const title = translate('ViewDayZ.messages.failedToUpdateMod', { modId: mod.mod_id })
      return notify({ type: 'error', title })
    }
  }
}
