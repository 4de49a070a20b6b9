/*
 * Brings a list of workshop items onto a server in two stages that overlap: preparing runs in a
 * pool, while a loop installs whatever is ready next in the list. Both stages answer with an error
 * text, or with undefined when all went well. An item that fails this way is noted and the loop
 * goes on; the faults are told together at the end.
 */
import { createPool } from '@/core/asking/createPool'
import { reasonOf } from '@/core/asking/reasonOf'
import { installMod } from '@/core/mods/installMod'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { tellEnd } from '../core/modWork'
import { prepareItem } from './prepareItem'

const AT_ONCE = 3

/** Adds pasted items: three are downloaded at a time, and they are installed in their order. True when all came. */
export async function importItems(
  agent: string,
  server: string,
  { ids, skipped, nameOf }: { ids: readonly string[]; skipped: number; nameOf: (id: string) => string },
): Promise<boolean> {
  const about = aboutServer(agent, server)
  notify({
    type: 'info',
    about,
    title: translate('ViewPzomboid.messages.shareModlistInProgress', { count: ids.length }),
  })
  const download = createPool(AT_ONCE)
  // All items are handed to the pool at once, so later ones can download while an earlier one is
  // installed. Results keep the places of `ids`, which the loop relies on.
  const prepared = ids.map(id => download(() => prepareItem(agent, id, nameOf(id))))

  const missing: string[] = []
  for (const [place, id] of ids.entries()) {
    // Installing starts only if preparing gave no error, so `install` gets no id that
    // `prepareItem` has refused as invalid.
    const error = (await prepared[place]) ?? (await install(agent, server, id, nameOf(id)))
    if (!error) continue
    const modId = nameOf(id) === id ? id : `${nameOf(id)} (${id})`
    missing.push(translate('ViewPzomboid.messages.shareModlistModFailed', { modId, error }))
  }

  // Of five ids with two faults, `ok` is 3 and the answer false. `skipped` is only told, and
  // doesn't count as a failure.
  const failed = missing.length
  const ok = ids.length - failed
  const title = failed
    ? translate('ViewPzomboid.messages.shareModlistPartial', { ok, failed, skipped })
    : translate('ViewPzomboid.messages.shareModlistSuccess', { count: ok, skipped })
  tellEnd(about, title, { ok, faults: missing })
  return !failed
}

async function install(agent: string, server: string, id: string, name: string) {
  const { failure } = await installMod(agent, {
    entity_id: Number(id),
    server,
    server_mod: false,
    universe: 'steam',
    name,
  })
  if (!failure) return undefined
  // This case is known only by the wording of the agent's details; with any other wording the
  // general reason is shown.
  return /hasn't been downloaded yet/i.test(failure.details)
    ? translate('ViewPzomboid.messages.shareModlistNotDownloaded', { modId: id })
    : reasonOf(failure)
}
