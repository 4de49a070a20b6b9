/*
 * Replaces a server's mods by a shared list: it first removes the former ones, then fetches,
 * installs and places each new mod before it turns to the next. A refusal is reported at once and
 * doesn't end the run, so one bad mod costs only itself. The closing message rests on the count of
 * mods that were installed.
 */
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import type { ServerModEntry } from '@/core/protocol/servers'
import { translate } from '@/core/texts/texts'
import { fetchFailure, fetchMod, installMod, removeFromServer } from './installMod'
import type { SharedMod } from './shareCodes'

/**
 * Puts a shared list on a server, in place of the mods in `former`, one after the other. It tells of each mod that didn't
 * come, and in the end how many did.
 */
export async function importMods(
  agent: string,
  server: string,
  {
    former,
    mods,
    skipped,
  }: { former: readonly ServerModEntry[]; mods: readonly SharedMod[]; skipped: number },
) {
  const fail = (title: string, text = '') => notify({ type: 'error', title, text })

  if (former.length) notify({ type: 'info', title: translate('ViewDayZ.messages.clearingExistingMods') })
  for (const { mod_id: mod } of former) {
    const refusal = await removeFromServer(agent, server, mod)
    if (refusal) fail(translate('ViewDayZ.messages.modFailedToRemove', { mod }), reasonOf(refusal))
  }

  notify({ type: 'info', title: translate('ViewDayZ.messages.importingMods', { count: mods.length }) })
  let ok = 0
  for (const { mod_id: modId, title, level, server_mod = false } of mods) {
    // Nothing comes back when the repository has the item, so a text here means there is nothing
    // to install.
    const fetched = fetchFailure(await fetchMod(agent, { entity_id: modId }), title)
    if (fetched) {
      fail(fetched)
      continue
    }
    const { failure } = await installMod(agent, {
      ...{ entity_id: modId, server, server_mod, universe: 'steam', name: title },
    })
    if (failure) {
      fail(translate('ViewSteamWorkshop.messages.shareModlistModFailed', { modId, error: reasonOf(failure) }))
      continue
    }
    ok++
    // Level 0 is a real place, so only a missing level, as in a list of bare ids, skips the
    // ordering.
    if (level === undefined) continue
    const change = { server, entity_id: modId, hierarchy: level, server_mod }
    const reply = await askThroughLoss(agent, 'mod_change', change)
    if (reply.status === 'error')
      fail(translate('ViewDayZ.messages.failedToUpdateMod', { modId }), reasonOf(reply))
  }

  // A mod that is installed but couldn't be placed still counts as ok. Of 5 mods with one download
  // and one installation failed, ok is 3 and failed is 2, which gives a warning; with ok at 0 it
  // is an error.
  const failed = mods.length - ok
  if (!failed)
    notify({ type: 'success', title: translate('ViewDayZ.messages.importCompleted', { count: ok }) })
  else
    notify({
      type: ok ? 'warning' : 'error',
      title: translate('ViewSteamWorkshop.messages.shareModlistPartial', { ok, failed, skipped }),
      duration: 0,
    })
}
