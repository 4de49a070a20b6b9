import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { unreadable } from '@/core/asking/noAnswer'
import { reasonOf } from '@/core/asking/reasonOf'
import { fetchMod, installMod, removeFromServer } from '@/core/mods/installMod'
import { isSameMod } from '@/core/mods/modIds'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { translate } from '@/core/texts/texts'
import { changeOrder, type Mods, type OrderChange } from '../core/changeOrder'
import { fetchFailure } from '../core/installFailures'
import { tellEnd } from '../core/modWork'
import type { SharedMod } from '../core/shareCodes'
import { keyOf } from '../core/useLoadOrder'
import { changeGroup, dropOn, groupOf } from './loadOrder'

interface SharedList {
  mods: readonly SharedMod[]
  skipped: number
  /** The list takes the place of all mods that the server has; else these stay as they are. */
  isReplacing: boolean
}

/**
 * Puts a shared list on a server and says in the end what went wrong. True when all came. What the server has already is
 * only moved, and the mods that the list replaces go last: a list of which none comes costs the server nothing.
 */
export async function importMods(
  agent: string,
  server: string,
  { mods, skipped, isReplacing }: SharedList,
): Promise<boolean> {
  const about = aboutServer(agent, server)
  const fail = (faults: string[]) => {
    tellEnd(about, translate('ViewDayZ.messages.importFailed'), { ok: 0, faults })
    return false
  }
  const present = await readMods(agent, server)
  if (!isList(present)) return fail([reasonOf(present)])
  // What somebody adds while the new mods are downloaded isn't replaced.
  const former = isReplacing ? present : []
  const placed = isReplacing ? mods : mods.filter(({ mod_id: id }) => !has(present, id))

  const count = mods.length
  notify({ type: 'info', about, title: translate('ViewDayZ.messages.importingMods', { count }) })
  const missing: string[] = []
  const ready: SharedMod[] = []
  for (const mod of mods) {
    const fault = fetchFailure(await fetchMod(agent, { entity_id: mod.mod_id }), nameOf(mod))
    if (fault) missing.push(fault)
    else ready.push(mod)
  }
  const unharmed = former.length ? [translate('ViewDayZ.messages.importRemovedNothing')] : []
  if (!ready.length) return fail([...unharmed, ...missing])

  for (const mod of ready) {
    const fault = await addMod(agent, server, mod, placed.includes(mod))
    if (fault) missing.push(fault)
  }
  const failed = missing.length
  const ok = count - failed
  const misplaced = ok ? await putInOrder(agent, server, placed) : []
  const others = ok ? former.filter(({ mod_id: id }) => !has(mods, id)) : []
  if (others.length)
    notify({ type: 'info', about, title: translate('ViewDayZ.messages.clearingExistingMods') })
  const kept = await clearMods(agent, server, others)

  const title = failed
    ? translate('ViewSteamWorkshop.messages.shareModlistPartial', { ok, failed, skipped })
    : translate('ViewDayZ.messages.importCompleted', { count: ok })
  tellEnd(about, title, { ok, faults: [...(ok ? [] : unharmed), ...missing, ...kept, ...misplaced] })
  return !failed
}

const nameOf = ({ mod_id: id, title }: SharedMod) => (title === String(id) ? title : `${title} (${id})`)
const has = (mods: readonly { mod_id: ModId }[], id: ModId) => mods.some(mod => isSameMod(mod.mod_id, id))

async function readMods(agent: string, server: string): Promise<Mods | Failure> {
  const reply = await askThroughLoss(agent, 'server', { server })
  if (reply.status === 'error') return reply
  return reply.server ? (reply.server.mods ?? []) : unreadable
}
const isList = (found: Mods | Failure): found is Mods => Array.isArray(found)

/** Answers why some of them stay. */
async function clearMods(agent: string, server: string, former: Mods): Promise<string[]> {
  const refusals = new Map<ServerModEntry, Failure>()
  for (const mod of former) {
    const refusal = await removeFromServer(agent, server, mod.mod_id)
    if (refusal) refusals.set(mod, refusal)
  }
  const left = refusals.size ? await readMods(agent, server) : []
  const stays = (mod: ServerModEntry) => !isList(left) || left.some(other => keyOf(other) === keyOf(mod))
  return [...refusals]
    .filter(([mod]) => stays(mod))
    .map(([mod, refusal]) => {
      const text = translate('ViewDayZ.messages.modFailedToRemove', { mod: mod.folder || mod.mod_id })
      return `${text}: ${reasonOf(refusal)}`
    })
}

/** Answers why it didn't come. */
async function addMod(
  agent: string,
  server: string,
  mod: SharedMod,
  isPlaced: boolean,
): Promise<string | undefined> {
  const { mod_id: id, title, level, server_mod = false } = mod
  const { failure } = await installMod(agent, {
    entity_id: id,
    server,
    server_mod,
    universe: 'steam',
    name: title,
  })
  if (failure) {
    const names = { modId: nameOf(mod), error: reasonOf(failure) }
    return translate('ViewSteamWorkshop.messages.shareModlistModFailed', names)
  }
  // Whether that was understood shows in the order of the whole list.
  if (isPlaced && level !== undefined)
    await askThroughLoss(agent, 'mod_change', { server, entity_id: id, hierarchy: level, server_mod })
  return undefined
}

/**
 * Only the agent's list tells whether order and groups came over. A mod that stands wrong is moved as an operator would
 * move it.
 */
async function putInOrder(agent: string, server: string, shared: readonly SharedMod[]): Promise<string[]> {
  const order = shared
    .toSorted((one, other) => (one.level ?? 0) - (other.level ?? 0))
    .map(({ mod_id: id }) => String(id))
  const rankOf = ({ mod_id: id }: ServerModEntry) => order.indexOf(String(id))
  /** Bare ids don't tell: such a mod stays in the group that it has. */
  const isForServer = ({ mod_id: id }: ServerModEntry) =>
    shared.find(mod => isSameMod(mod.mod_id, id))?.server_mod
  const read = async () => {
    const found = await readMods(agent, server)
    return isList(found) ? (mods = found) : undefined
  }
  /** Answers why it didn't move. */
  const move = async (mod: ServerModEntry, change: OrderChange) => {
    const { server_mod } = change
    const { isDone, reply } = await changeOrder(
      agent,
      mods,
      change,
      hierarchy =>
        askThroughLoss(agent, 'mod_change', { server, entity_id: mod.mod_id, hierarchy, server_mod }),
      read,
    )
    if (isDone) return undefined
    const text = translate('ViewDayZ.messages.failedToUpdateMod', { modId: mod.folder || mod.mod_id })
    return reply.status === 'error' ? `${text}: ${reasonOf(reply)}` : text
  }

  let mods: Mods = []
  await read()
  for (const isServerMod of [false, true]) {
    const strays = groupOf(mods, !isServerMod).filter(mod => isForServer(mod) === isServerMod)
    for (const mod of strays) {
      const fault = await move(mod, changeGroup(mods, mod))
      if (fault) return [fault]
    }
    const imported = () => groupOf(mods, isServerMod).filter(mod => rankOf(mod) >= 0)
    const wanted = imported().toSorted((one, other) => rankOf(one) - rankOf(other))
    for (const [place, mod] of wanted.entries()) {
      const target = imported()[place]
      if (!target || keyOf(target) === keyOf(mod)) continue
      const fault = await move(mod, dropOn(mods, mod, target))
      if (fault) return [fault]
    }
  }
  return []
}
