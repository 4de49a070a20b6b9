/*
 * Checks the changes that `loadOrder` builds: the place and group to be sent, and `isIn`, which
 * tells from a later list whether the change took effect. The rows share one list in which both
 * groups are mixed, so a place in the list can differ from one in its group.
 */
import { expect, it } from 'vitest'
import type { ServerModEntry } from '@/core/protocol/servers'
import { changeGroup, dropOn, groupOf, stepTo } from './loadOrder'

const client = (id: number, level: number): ServerModEntry => ({ mod_id: id, level }) // says nothing of its group
/**
 * Mod 7 carries 1 and the others `true`; both must count as the server's group.
 */
const server = (id: number, level: number): ServerModEntry => ({
  mod_id: id,
  level,
  server_mod: (id > 7 ? true : 1) as boolean, // as some agents write it
})
const mods = [
  client(1, 0),
  client(2, 1),
  server(7, 0),
  client(3, 2),
  client(4, 3),
  server(8, 1),
  server(9, 2),
]
const find = (id: number) => mods.find(mod => mod.mod_id === id)!

// Mod 7 dropped on 9 takes place 2 of its group, sent as 6 because four client mods count first.
it.each([
  ['up', stepTo(mods, find(8), -1)!, [0, true], [8, 7, 9]],
  ['down', stepTo(mods, find(2), 1)!, [2, false], [1, 3, 2, 4]],
  ['onto a client mod', dropOn(mods, find(1), find(3)), [2, false], [2, 3, 1, 4]],
  ['onto a server mod', dropOn(mods, find(7), find(9)), [6, true], [8, 9, 7]],
  ['to the other group', changeGroup(mods, find(1)), [7, true], [7, 8, 9, 1]],
] as const)('a mod moved %s counts as moved once the list has it', (_, change, sent, after) => {
  expect([change.hierarchy, change.server_mod]).toEqual(sent)
  expect(change.isIn(mods)).toBe(false)
  expect(change.isIn(after.map(id => ({ mod_id: id, server_mod: change.server_mod })))).toBe(true)
  expect(groupOf(mods, true)).toHaveLength(3)
})
