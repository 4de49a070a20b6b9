import type { Answer } from '@/core/protocol/envelope'
import type { ServerModEntry } from '@/core/protocol/servers'
import { writeExactJson } from '@/core/values/exactNumbers'
import { pause } from '@/core/values/time'

export type Mods = readonly ServerModEntry[]

/** How an agent counts the places of server mods: on from the mods that players load too, or apart from them. */
type Counting = 'overAll' | 'inGroup'

export interface OrderChange {
  /** The new place. */
  hierarchy: number
  /** The same place, counted in each way; not needed where both are one. */
  counted?: Record<Counting, number>
  server_mod: boolean
  /** Whether a list read afterwards has the change. */
  isIn: (mods: Mods) => boolean
}

/** How often an order that hasn't changed at all is read again, a second apart. */
const LATE_READS = 5

/** By agent, as far as that has shown. */
const countings = new Map<string, Counting>()

/**
 * Has an agent change the load order, which was `before`. When the list shows the mod elsewhere, the agent counts places
 * in the other way, and gets the place once more; but it may also show the old order for some seconds after its "ok".
 * `read` answers nothing when the list couldn't be read: then the agent's word counts, as it does when mods have come or
 * gone meanwhile, since that moves the places.
 */
export async function changeOrder(
  agent: string,
  before: Mods,
  { hierarchy, counted, isIn }: OrderChange,
  send: (hierarchy: number) => Promise<Answer<'mod_change'>>,
  read: () => Promise<Mods | undefined>,
): Promise<{ isDone: boolean; reply: Answer<'mod_change'> }> {
  const known = countings.get(agent)
  const first = (known && counted?.[known]) ?? hierarchy
  const reply = await send(first)
  let mods = await read()
  for (let left = LATE_READS; left > 0 && reply.status === 'ok' && mods && isSame(mods, before); left--) {
    await pause(1_000)
    mods = await read()
  }
  const isSettled = (now: Mods | undefined, { status }: Answer<'mod_change'>) =>
    now?.length === before.length ? isIn(now) : status === 'ok'
  if (isSettled(mods, reply)) return { isDone: true, reply }

  const other = (['overAll', 'inGroup'] as const).find(way => counted && counted[way] !== first)
  if (reply.status === 'error' || !other) return { isDone: false, reply }
  const again = await send(counted![other])
  const now = await read()
  const isDone = isSettled(now, again)
  if (isDone && now?.length === before.length) countings.set(agent, other)
  return { isDone, reply: again }
}

const isSame = (one: Mods, other: Mods) => writeExactJson(one) === writeExactJson(other)
