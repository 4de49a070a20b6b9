/*
 * Works out changes to a load order that is kept for two groups apart. Each builder leaves the
 * list as it is and returns what to send, together with `isIn`, a check for a list read
 * afterwards. That check finds the mod by its key, so it works on newly read entries as well.
 */
import type { ServerModEntry } from '@/core/protocol/servers'
import type { Mods, OrderChange } from '../core/changeOrder'
import { keyOf } from '../core/useLoadOrder'

/** Mods that players load too, and those for the server alone, have an order each. */
export const groupOf = (mods: Mods, isServerMod: boolean) =>
  mods.filter(mod => !!mod.server_mod === isServerMod)

const placeIn = (group: Mods, mod: ServerModEntry) => group.findIndex(other => keyOf(other) === keyOf(mod))

/**
 * Client mods count first over all, so their place needs no second number. With four of them,
 * place 2 among the server mods is 6 over all.
 */
const countIn = (mods: Mods, place: number, isServerMod: boolean) =>
  isServerMod ? { inGroup: place, overAll: groupOf(mods, false).length + place } : undefined

export function stepTo(mods: Mods, mod: ServerModEntry, step: 1 | -1): OrderChange | undefined {
  const server_mod = !!mod.server_mod
  const group = groupOf(mods, server_mod)
  const place = placeIn(group, mod)
  // Beyond either end of the group there is no neighbour, so the first mod can't go up nor the
  // last one down.
  if (!group[place + step]) return undefined
  return {
    hierarchy: (mod.level ?? place) + step,
    counted: countIn(mods, place + step, server_mod),
    server_mod,
    isIn: after => placeIn(groupOf(after, server_mod), mod) === place + step,
  }
}

/** Onto the place of another mod of its group. */
export function dropOn(mods: Mods, mod: ServerModEntry, target: ServerModEntry): OrderChange {
  const server_mod = !!mod.server_mod
  const place = placeIn(groupOf(mods, server_mod), target)
  const counted = countIn(mods, place, server_mod)
  return {
    hierarchy: counted?.overAll ?? place,
    counted,
    server_mod,
    isIn: after => placeIn(groupOf(after, server_mod), mod) === place,
  }
}

/** To the end of the other group. */
export function changeGroup(mods: Mods, mod: ServerModEntry): OrderChange {
  const server_mod = !mod.server_mod
  return {
    hierarchy: mods.length,
    server_mod,
    // Any place in the new group will do, as the mod's rank there isn't checked.
    isIn: after => placeIn(groupOf(after, server_mod), mod) >= 0,
  }
}
