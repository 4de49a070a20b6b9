import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { ServerModEntry } from '@/core/protocol/servers'
import { stepTo } from '../dayz/loadOrder'
import { useLoadOrder } from './useLoadOrder'
import { useRemoval } from './useRemoval'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/core/asking/askAgent', () => ({ askAgent: ask }))

it('each step of a mod counts, also while the tab still shows an older order or a removed mod, or is left', async () => {
  const shown: ServerModEntry[] = [1, 2, 3, 4, 5].map((mod_id, level) => ({ mod_id, level }))
  let mods = shown
  ask.mockImplementation(async (_agent, action, { entity_id, hierarchy }) => {
    if (action !== 'server') {
      const others = mods.filter(mod => mod.mod_id !== entity_id)
      const after = action === 'remove_mod' ? others : others.toSpliced(hierarchy, 0, { mod_id: entity_id })
      mods = after.map((mod, level) => ({ ...mod, level }))
      tab.stop()
    }
    return { status: 'ok', server: { mods } }
  })
  const tab = effectScope()
  const reload = async () => {}
  const { remove, removals } = useRemoval('fra', 'dayz', {
    reload,
    act: 'ViewSteamWorkshop.labels.removeMod',
    removed: String,
    failed: (_, text) => ({ title: '', text }),
  })
  const { change } = tab.run(() =>
    useLoadOrder('fra', 'dayz', { shown: () => shown, reload, removals, texts: 'ViewDayZ' }),
  )!
  const step = () => change(shown[1]!, (now, mod) => stepTo(now, mod, 1))
  expect(await Promise.all([step(), step()])).toEqual([true, true])
  expect(await step()).toBe(true)
  expect(mods.map(mod => mod.mod_id)).toEqual([1, 3, 4, 5, 2])
  await remove(4)
  expect(await change(shown[4]!, (now, mod) => stepTo(now, mod, -1))).toBe(true)
  expect(mods.map(mod => mod.mod_id)).toEqual([1, 5, 3, 2])
})

it('mods that came back after their removal cost a later change one reading in all', async () => {
  const shown: ServerModEntry[] = [1, 2, 3].map(mod_id => ({ mod_id }))
  ask.mockReset().mockResolvedValue({ status: 'ok', server: { mods: shown } })
  const { inTurn } = useLoadOrder('fra', 'dayz', {
    shown: () => shown,
    reload: async () => {},
    removals: new Map(['1', '2', '3'].map(id => [id, Promise.resolve()])),
    texts: 'ViewDayZ',
  })
  expect(await inTurn(shown[0]!, async () => true)).toBe(true)
  expect(ask).toHaveBeenCalledTimes(1)
})

it('a change waits for a mod that is removed once more, after the agent has refused that', async () => {
  const shown: ServerModEntry[] = [1, 2].map(mod_id => ({ mod_id }))
  let mods = shown
  const removals = new Map([['1', Promise.resolve()]])
  async function removeAgain() {
    await Promise.resolve()
    mods = [shown[1]!]
  }
  ask.mockReset().mockImplementation(async () => {
    if (mods === shown) removals.set('1', removeAgain())
    return { status: 'ok', server: { mods } }
  })
  const { inTurn } = useLoadOrder('fra', 'dayz', {
    shown: () => shown,
    reload: async () => {},
    removals,
    texts: 'ViewDayZ',
  })
  const act = vi.fn(async () => true)
  await inTurn(shown[1]!, act)
  expect(act).toHaveBeenCalledWith([shown[1]], shown[1])
})

it.each([
  ['the agent still shows it in its old place', [1, 3, 2]],
  ['another one leaves the list meanwhile', [1, 2]],
])('a mod is moved once, although %s', async (_, after) => {
  vi.useFakeTimers()
  const shown: ServerModEntry[] = [1, 2, 3].map((mod_id, level) => ({
    mod_id,
    level,
    server_mod: mod_id > 1,
  }))
  const places: number[] = []
  let reads = 0
  ask.mockImplementation(async (_agent, action, { hierarchy }) => {
    if (action === 'mod_change') places.push(hierarchy)
    else reads++
    return { status: 'ok', server: { mods: reads > 3 ? after.map(id => shown[id - 1]) : shown } }
  })
  const { change } = useLoadOrder('fra', 'dayz', {
    shown: () => shown,
    reload: async () => {},
    texts: 'ViewDayZ',
  })
  const moved = change(shown[1]!, (now, mod) => stepTo(now, mod, 1))
  await vi.runAllTimersAsync()
  expect(await moved).toBe(true)
  expect(places).toHaveLength(1)
  vi.useRealTimers()
})
