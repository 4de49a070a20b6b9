import type { ServerModEntry } from '@/core/protocol/servers'

type Mods = readonly ServerModEntry[]

/** Mods that players load too, and those for the server alone, have an order each. */
export const groupOf = (mods: Mods, isServerMod: boolean) =>
  mods.filter(mod => (mod.server_mod === true) === isServerMod)

/** Two local mods can both have the id "local". */
export const keyOf = ({ mod_id: id, folder = '' }: ServerModEntry) => `${id} ${folder}`

const placeIn = (group: Mods, mod: ServerModEntry) => group.findIndex(other => keyOf(other) === keyOf(mod))

export interface OrderChange {
  /** As the agent wants it: dropped mods are counted over all mods, steps within their group. */
  hierarchy: number
  server_mod: boolean
  /** Whether a list read afterwards has the change. */
  isIn: (mods: Mods) => boolean
}

export function stepTo(mods: Mods, mod: ServerModEntry, step: 1 | -1): OrderChange {
  const server_mod = mod.server_mod === true
  const place = placeIn(groupOf(mods, server_mod), mod)
  return {
    hierarchy: (mod.level ?? place) + step,
    server_mod,
    isIn: after => placeIn(groupOf(after, server_mod), mod) === place + step,
  }
}

/** Onto the place of another mod of its group. */
export function dropOn(mods: Mods, mod: ServerModEntry, target: ServerModEntry): OrderChange {
  const server_mod = mod.server_mod === true
  const place = placeIn(groupOf(mods, server_mod), target)
  return {
    hierarchy: place + (server_mod ? groupOf(mods, false).length : 0),
    server_mod,
    isIn: after => placeIn(groupOf(after, server_mod), mod) === place,
  }
}

/** To the end of the other group. */
export function changeGroup(mods: Mods, mod: ServerModEntry): OrderChange {
  const server_mod = mod.server_mod !== true
  return {
    hierarchy: mods.length,
    server_mod,
    isIn: after => placeIn(groupOf(after, server_mod), mod) >= 0,
  }
}
