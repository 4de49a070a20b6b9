import { beforeAll, expect, it, vi } from 'vitest'
import { loadTranslations } from '@/core/texts/texts'
import { reindexMods } from './reindexMods'

const { asked, told } = vi.hoisted(() => ({ asked: vi.fn(), told: vi.fn() }))
vi.mock('@/core/asking/askThroughLoss', () => ({ askThroughLoss: asked }))
vi.mock('@/core/notifications/notificationService', () => ({ notify: told }))

beforeAll(() => loadTranslations('en'))

const done = { status: 'ok', wasRepeated: false }
const refuse = (details: string, more = {}) => ({
  status: 'error',
  error: 'mod-error',
  details,
  wasRepeated: false,
  ...more,
})

/** An agent whose mods tell by their names what it does with them. */
function holdMods(names: readonly string[]) {
  let mods = names.map(modId => ({ modId, name: modId, version: '1' }))
  let fewest = mods.length
  const late: string[] = []
  const remove = (id: string) => {
    mods = mods.filter(({ modId }) => modId !== id)
    fewest = Math.min(fewest, mods.length)
  }
  asked.mockImplementation(async (_agent, action, { entity_id: id, version }) => {
    if (action === 'server_gameconfig_read') {
      late.splice(0).forEach(remove)
      return { ...done, parameters: { content: { game: { mods } } } }
    }
    if (action === 'remove_mod') {
      if (id === 'locked') return refuse('Locked', { wasRepeated: true })
      if (id === 'late') return (late.push(id), refuse('', { mayBeDone: true }))
      remove(id)
      return id === 'unheard' ? refuse('No such mod', { wasRepeated: true }) : done
    }
    if (id.startsWith('gone')) return refuse('No such mod')
    if (mods.some(({ modId }) => modId === id)) return refuse('Already installed')
    if (id === 'a') remove('unwanted') // by its operator, meanwhile
    mods = [...mods, { modId: id, name: id, version }]
    return id === 'unheard' ? refuse('Already installed', { wasRepeated: true }) : done
  })
  return () => ({ left: mods.map(({ modId, version }) => `${modId} ${version}`), fewest })
}

it.each([
  [['a', 'unheard', 'b'], ['a 2', 'unheard 2', 'b 2'], 'success', undefined],
  [['a', 'unwanted', 'b'], ['a 2', 'b 2'], 'success', undefined],
  [['a', 'gone', 'b'], ['a 2', 'b 2'], 'error', /^gone: gone, v2 \(\[mod-error\] No such mod\)$/],
  [['a', 'gone', 'gone too', 'b', 'c'], ['b 1', 'c 1', 'a 2'], 'error', /were: 2$/],
  [['locked', 'a'], ['locked 1', 'a 2'], 'error', /^Mod "locked" failed to remove: \[mod-error\] Locked$/],
  [['late', 'a'], ['a 2'], 'error', /^late: late, v2 \(/],
])('of %j it leaves %j', async (names, left, type, text) => {
  const look = holdMods(names)
  const mods = names.map(name => ({ id: name, name, version: '1' }))
  await reindexMods('fra', 'arma', mods, id => ({ id, version: '2' }))
  expect(look().left).toEqual(left)
  expect(told.mock.lastCall![0]).toMatchObject({ type, ...(text && { text: expect.stringMatching(text) }) })
})

it('names a mod that an agent refused to remove when it was asked again, though its list can’t be read', async () => {
  asked.mockImplementation(async (_agent, action) =>
    action === 'install_mod' ? refuse('Already installed') : refuse('Locked', { wasRepeated: true }),
  )
  await reindexMods('fra', 'arma', [{ id: 'A1', name: 'Winter' }], () => undefined)
  expect(told.mock.lastCall![0]).toMatchObject({ type: 'error', text: expect.stringContaining('Locked') })
})

it('takes one mod at a time off the server', async () => {
  const look = holdMods(['a', 'b', 'c'])
  const mods = ['a', 'b', 'c'].map(id => ({ id, name: id }))
  await reindexMods('fra', 'arma', mods, () => undefined)
  expect(look().fewest).toBe(2)
})
