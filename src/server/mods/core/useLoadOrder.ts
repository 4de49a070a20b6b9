import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import { changeOrder, type Mods, type OrderChange } from './changeOrder'

type Plan = (mods: Mods, mod: ServerModEntry) => OrderChange | undefined

/** Two local mods can both have the id "local". */
export const keyOf = ({ mod_id: id, folder = '' }: ServerModEntry) => `${id} ${folder}`

/**
 * Changes the load order, one change after the other, so that quick presses all count. The order that shows is always
 * the agent's.
 */
export function useLoadOrder(
  agent: string,
  server: string,
  {
    mods,
    reread,
    texts,
    idOf = mod => mod.mod_id,
  }: {
    mods: () => Mods
    /** Reads them anew; false when that failed. */
    reread: () => Promise<boolean>
    texts: 'ViewDayZ' | 'ViewPzomboid'
    /** As the agent wants the mod named. */
    idOf?: (mod: ServerModEntry) => ModId
  },
) {
  const { t } = useI18n()
  const waiting = ref(0)
  let last: Promise<unknown> = Promise.resolve()

  /** Has `act` wait for the changes before it; it gets the mod as it is then, if it is still there. */
  function inTurn(former: ServerModEntry, act: (mod: ServerModEntry) => Promise<boolean>): Promise<boolean> {
    waiting.value++
    const begin = async () => {
      const mod = mods().find(other => keyOf(other) === keyOf(former))
      return mod !== undefined && act(mod)
    }
    const turn = last.then(begin).finally(() => waiting.value--)
    last = turn.catch(() => {})
    return turn
  }

  /** True when the list read afterwards has the change. `plan` gets the list and the mod as they are at its turn. */
  const change = (mod: ServerModEntry, plan: Plan) => inTurn(mod, current => carryOut(current, plan))

  async function carryOut(mod: ServerModEntry, plan: Plan) {
    const wanted = plan(mods(), mod)
    if (!wanted) return false
    const { server_mod } = wanted
    const { isDone, reply } = await changeOrder(
      agent,
      wanted,
      hierarchy => askAgent(agent, 'mod_change', { server, entity_id: idOf(mod), hierarchy, server_mod }),
      async () => ((await reread()) ? mods() : undefined),
    )
    if (isDone) return true
    const names = { modId: mod.mod_id }
    if (reply.status === 'error') notifyFailure(`${texts}.messages.failedToUpdateMod`, reply, names)
    else notify({ type: 'error', title: t(`${texts}.messages.failedToUpdateMod`, names) })
    return false
  }

  return { isChanging: computed(() => waiting.value > 0), change, inTurn }
}
