import { beforeAll, expect, it, vi } from 'vitest'
import { notificationService } from '@/core/notifications/notificationService'
import { loadTranslations } from '@/core/texts/texts'
import { importMods } from './importMods'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/core/asking/askThroughLoss', () => ({ askThroughLoss: ask }))

beforeAll(() => loadTranslations('en'))

const serverMod = (mod_id: number) => ({ mod_id, server_mod: true })
const former = [7, 8, serverMod(9)]

it.each([
  ['the old ones stay when none of the new ones can be had', [404], former, 'Nothing was removed'],
  ['the old ones go once the new ones are there, without one that can’t be had', [8, 1, 404], [8, 1], '404'],
  ['the old ones stay when the agent refuses those that could be had', [500], former, 'Nothing was removed'],
  ['those that stay take the order and group of the list', [1, 8, serverMod(7)], [1, 8, serverMod(7)], ''],
  ['bare ids tell the order, but no group', [9, 8, 7], [8, 7, serverMod(9)], ''],
  ['a list that only adds moves nothing else', [serverMod(8), 1, 7], [7, 8, 1, serverMod(9)], '', false],
])('%s', async (_, wanted, left, said, isReplacing = true) => {
  const entryOf = (mod: number | object) => ({
    server_mod: false,
    ...(typeof mod === 'number' ? { mod_id: mod } : (mod as { mod_id: number })),
  })
  let mods = former.map(entryOf)
  const removed: number[] = []
  const refuse = (details: string) => ({ status: 'error', error: 'mod-error', details })
  ask.mockImplementation(async (_agent, action, { entity_id: id, server_mod, hierarchy }) => {
    if (action === 'server') return { status: 'ok', server: { mods } }
    if (action === 'mod') return { status: 'ok', parameters: { details: { downloaded: id !== 404 } } }
    const others = mods.filter(({ mod_id }) => mod_id !== id)
    if (action === 'download_mod' || id === 500) return refuse('Disk full')
    if (action === 'install_mod' && others.length < mods.length) return refuse('Already installed')
    if (action === 'remove_mod') removed.push(id)
    const group = others.filter(mod => mod.server_mod === server_mod)
    if (action !== 'remove_mod') group.splice(hierarchy ?? group.length, 0, { mod_id: id, server_mod })
    const rest = others.filter(mod => mod.server_mod !== server_mod)
    mods = server_mod ? [...rest, ...group] : [...group, ...rest]
    return { status: 'ok' }
  })
  const list = wanted.map(mod => ({ ...(typeof mod === 'number' ? { mod_id: mod } : mod), title: '' }))
  await importMods('fra', 'dayz', { mods: list, skipped: 0, isReplacing })
  expect(mods).toEqual(left.map(entryOf))
  expect(removed).not.toContain(8) // what the list has too never leaves the server
  const { text = '' } = notificationService.getNotifications().at(-1)!
  expect(text).toContain(said)
})
