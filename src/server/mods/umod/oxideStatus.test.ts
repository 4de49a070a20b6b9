import { expect, it } from 'vitest'
import { pluginsOf, readOxide } from './oxideStatus'

it('reads what agents write of Oxide in their different ways', () => {
  const read = (oxide: object) => readOxide({ game: { plugin_manager: { oxide } } })
  expect(read({ installed: '1', version: 2.1, installed_at: '1790000000', automatic_updates: 1 })).toEqual({
    isInstalled: true,
    version: '2.1',
    isUpdatedByItself: true,
    installedAt: new Date(1_790_000_000_000),
  })
  expect(read({ installed: 'true', installed_at: 0 })).toMatchObject({
    isInstalled: false,
    installedAt: undefined,
  })
  expect(readOxide({ game: {} })).toBeUndefined()
})

it('lists Harmony mods only where the game has them, and no mods of other origin', () => {
  const mods = ['umod', undefined, 'harmony', 'steam'].map((universe, id) => ({ mod_id: id, universe }))
  expect([true, false].map(has => pluginsOf(mods, has).map(mod => mod.mod_id))).toEqual([
    [0, 1, 2],
    [0, 1],
  ])
})
