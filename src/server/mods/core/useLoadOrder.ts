import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { createPool } from '@/core/asking/createPool'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { useI18n } from '@/core/texts/texts'
import { changeOrder, type Mods, type OrderChange } from './changeOrder'

type Plan = (mods: Mods, mod: ServerModEntry) => OrderChange | undefined

/** Two local mods can both have the id "local". */
export const keyOf = ({ mod_id: id, folder = '' }: ServerModEntry) => `${id} ${folder}`

/** A mod that was dropped, and the order that the operator saw then. */
export interface Drop {
  order: Mods
  from: number
  to: number
}

/**
 * Where the mod stands by now that another one was dropped on. If it has left the list, the next one counts that was passed
 * on the way; -1 when none is left.
 */
export function placeOfDrop(mods: Mods, { order, from, to }: Drop): number {
  const passed = from < to ? order.slice(from, to).reverse() : order.slice(to + 1, from + 1)
  const keys = mods.map(keyOf)
  return passed.map(mod => keys.indexOf(keyOf(mod))).find(place => place >= 0) ?? -1
}

/**
 * Changes the load order, one change after the other, so that quick presses all count, also when the tab is left
 * meanwhile. The order that shows is always the agent's.
 */
export function useLoadOrder(
  agent: string,
  server: string,
  {
    shown,
    reload,
    removals = new Map(),
    texts,
    inOrder = mods => mods,
    idOf = mod => mod.mod_id,
  }: {
    /** The list of the tab. */
    shown: () => Mods
    /** Brings it up to date. */
    reload: () => Promise<unknown>
    /** What was taken off it: the agent's answers, by the ids of the mods. */
    removals?: ReadonlyMap<string, Promise<unknown>>
    texts: 'ViewDayZ' | 'ViewPzomboid'
    /** The list as the tab shows it. */
    inOrder?: (mods: Mods) => Mods
    /** As the agent wants the mod named. */
    idOf?: (mod: ServerModEntry) => ModId
  },
) {
  const { t } = useI18n()
  const about = aboutServer(agent, server)
  const waiting = ref(0)
  const oneByOne = createPool(1)
  /** The list after the last change, unless it couldn't be read, and the one that the tab showed then. */
  let after: { mods?: Mods; shown?: Mods } = {}

  /** By itself, since the tab's list stands still once the tab is left. */
  async function read(): Promise<Mods | undefined> {
    const [reply] = await Promise.all([askAgent(agent, 'server', { server }), reload()])
    const mods = reply.status === 'ok' && reply.server ? inOrder(reply.server.mods ?? []) : undefined
    after = { mods, shown: shown() }
    return mods
  }

  /** The tab can be late with a change, but what it shows anew is newer. */
  const latest = async () => (shown() === after.shown ? (after.mods ?? (await read()) ?? shown()) : shown())

  /** Has `act` wait for the changes before it; it gets the list and the mod as they are then, if that is still there. */
  function inTurn(
    former: ServerModEntry,
    act: (mods: Mods, mod: ServerModEntry) => Promise<boolean>,
  ): Promise<boolean> {
    waiting.value++
    const begin = async () => {
      let mods = await latest()
      let awaited = new Set<unknown>()
      // The agent counts places without them. What is removed meanwhile, perhaps once more, takes its turn here too.
      while ([...removals.values()].some(answer => !awaited.has(answer))) {
        awaited = new Set(removals.values())
        await Promise.all(awaited)
        if (mods.some(({ mod_id: id }) => removals.has(String(id)))) mods = (await read()) ?? mods
      }
      const mod = mods.find(other => keyOf(other) === keyOf(former))
      return mod !== undefined && act(mods, mod)
    }
    return holdWindow(
      agent,
      oneByOne(begin).finally(() => waiting.value--),
    )
  }

  /** True when the list read afterwards has the change. `plan` gets the list and the mod as they are at its turn. */
  const change = (mod: ServerModEntry, plan: Plan) =>
    inTurn(mod, (mods, current) => carryOut(mods, current, plan(mods, current)))

  async function carryOut(before: Mods, mod: ServerModEntry, wanted?: OrderChange) {
    if (!wanted) return false
    const { server_mod } = wanted
    const { isDone, reply } = await changeOrder(
      agent,
      before,
      wanted,
      hierarchy => askAgent(agent, 'mod_change', { server, entity_id: idOf(mod), hierarchy, server_mod }),
      read,
    )
    if (isDone) return true
    const names = { modId: mod.mod_id }
    if (reply.status === 'error')
      notifyFailure(`${texts}.messages.failedToUpdateMod`, reply, { names, about })
    else notify({ type: 'error', about, title: t(`${texts}.messages.failedToUpdateMod`, names) })
    return false
  }

  return { isChanging: computed(() => waiting.value > 0), change, inTurn }
}
