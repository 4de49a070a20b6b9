import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { fetchMod, installMod, removeFromServer } from '@/core/mods/installMod'
import { isSameMod } from '@/core/mods/modIds'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerModEntry } from '@/core/protocol/servers'
import { translate } from '@/core/texts/texts'
import { changeOrder, type Mods } from '../core/changeOrder'
import { fetchFailure } from '../core/installFailures'
import { tellEnd } from '../core/modWork'
import type { SharedMod } from '../core/shareCodes'
import { keyOf } from '../core/useLoadOrder'
import { dropOn, groupOf } from './loadOrder'

interface SharedList {
  mods: readonly SharedMod[]
  skipped: number
  /** The list takes the place of all mods that the server has. */
  isReplacing: boolean
}

/** Puts a shared list on a server, one mod after the other, and says in the end what went wrong. True when all came. */
export async function importMods(
  agent: string,
  server: string,
  { mods, skipped, isReplacing }: SharedList,
): Promise<boolean> {
  const kept = isReplacing ? await clearMods(agent, server, mods) : []
  if (!kept) return false

  notify({ type: 'info', title: translate('ViewDayZ.messages.importingMods', { count: mods.length }) })
  const missing: string[] = []
  for (const mod of mods) {
    const reason = await addMod(agent, server, mod)
    if (reason) missing.push(reason)
  }
  const misplaced = await putInOrder(agent, server, mods)

  const failed = missing.length
  const ok = mods.length - failed
  tellEnd(
    failed
      ? translate('ViewSteamWorkshop.messages.shareModlistPartial', { ok, failed, skipped })
      : translate('ViewDayZ.messages.importCompleted', { count: ok }),
    { ok, faults: [...missing, ...kept, ...misplaced] },
  )
  return !failed
}

async function readMods(agent: string, server: string): Promise<Mods | Failure> {
  const reply = await askThroughLoss(agent, 'server', { server })
  if (reply.status === 'error') return reply
  return reply.server ? (reply.server.mods ?? []) : { status: 'error', error: 'unreadable', details: '' }
}
const isList = (found: Mods | Failure): found is Mods => Array.isArray(found)

/** Answers what stays on the server and why; nothing when its list couldn't be read and so all stays. */
async function clearMods(
  agent: string,
  server: string,
  wanted: readonly SharedMod[],
): Promise<string[] | undefined> {
  // Somebody may have added to the list since it was shown.
  const former = await readMods(agent, server)
  if (!isList(former)) {
    tellEnd(translate('ViewDayZ.messages.importFailed'), { ok: 0, faults: [reasonOf(former)] })
    return undefined
  }
  if (former.length) notify({ type: 'info', title: translate('ViewDayZ.messages.clearingExistingMods') })
  const refusals = new Map<string, string>()
  for (const mod of former) {
    const refusal = await removeFromServer(agent, server, mod.mod_id)
    const text = translate('ViewDayZ.messages.modFailedToRemove', { mod: mod.folder || mod.mod_id })
    const isWanted = wanted.some(({ mod_id: id }) => isSameMod(id, mod.mod_id))
    if (refusal && !isWanted) refusals.set(keyOf(mod), `${text}: ${reasonOf(refusal)}`)
  }
  if (!refusals.size) return []
  const left = await readMods(agent, server)
  return [...refusals].flatMap(([key, text]) =>
    isList(left) && !left.some(mod => keyOf(mod) === key) ? [] : [text],
  )
}

/** Answers why it didn't come. */
async function addMod(agent: string, server: string, mod: SharedMod): Promise<string | undefined> {
  const { mod_id: id, title, level, server_mod = false } = mod
  const name = title === String(id) ? title : `${title} (${id})`
  const fetched = fetchFailure(await fetchMod(agent, { entity_id: id }), name)
  if (fetched) return fetched
  const { failure } = await installMod(agent, {
    ...{ entity_id: id, server, server_mod, universe: 'steam', name: title },
  })
  if (failure) {
    const names = { modId: name, error: reasonOf(failure) }
    return translate('ViewSteamWorkshop.messages.shareModlistModFailed', names)
  }
  // Whether that was understood shows in the order of the whole list.
  if (level !== undefined)
    await askThroughLoss(agent, 'mod_change', { server, entity_id: id, hierarchy: level, server_mod })
  return undefined
}

/** Only the agent's list tells whether the order came over. A mod that stands wrong is moved as a drag would move it. */
async function putInOrder(agent: string, server: string, shared: readonly SharedMod[]): Promise<string[]> {
  const order = shared
    .filter(({ level }) => level !== undefined)
    .toSorted((one, other) => one.level! - other.level!)
    .map(({ mod_id: id }) => String(id))
  if (!order.length) return []
  const rankOf = ({ mod_id: id }: ServerModEntry) => order.indexOf(String(id))
  const read = async () => {
    const found = await readMods(agent, server)
    return isList(found) ? (mods = found) : undefined
  }

  let mods: Mods = []
  await read()
  for (const isServerMod of [false, true]) {
    const imported = () => groupOf(mods, isServerMod).filter(mod => rankOf(mod) >= 0)
    const wanted = imported().toSorted((one, other) => rankOf(one) - rankOf(other))
    for (const [place, mod] of wanted.entries()) {
      const target = imported()[place]
      if (!target || keyOf(target) === keyOf(mod)) continue
      const { isDone, reply } = await changeOrder(
        agent,
        dropOn(mods, mod, target),
        hierarchy =>
          askThroughLoss(agent, 'mod_change', {
            ...{ server, entity_id: mod.mod_id, hierarchy, server_mod: isServerMod },
          }),
        read,
      )
      if (isDone) continue
      const text = translate('ViewDayZ.messages.failedToUpdateMod', { modId: mod.folder || mod.mod_id })
      return [reply.status === 'error' ? `${text}: ${reasonOf(reply)}` : text]
    }
  }
  return []
}
