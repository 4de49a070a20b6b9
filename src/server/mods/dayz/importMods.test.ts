import { beforeAll, expect, it, vi } from 'vitest'
import { notificationService } from '@/core/notifications/notificationService'
import { loadTranslations } from '@/core/texts/texts'
import { importMods } from './importMods'

const { ask } = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/core/asking/askThroughLoss', () => ({ askThroughLoss: ask }))

beforeAll(() => loadTranslations('en'))

it.each([
  ['the old ones stay when none of the new ones can be had', [404], [7, 8], 'Nothing was removed'],
  ['the old ones go once the new ones are there, without one that can’t be had', [8, 1, 404], [8, 1], '404'],
  [
    'the old ones stay when the agent refuses those that could be had',
    [404, 500],
    [7, 8],
    'Nothing was removed',
  ],
  ['one that doesn’t come back is named', [8], [7], '@8 (8) removed', 8],
])('%s', async (_, wanted, left, said, refused = 500) => {
  let mods = [7, 8]
  let fewest = mods.length
  const refusal = { status: 'error', error: 'steam-error', details: '' }
  ask.mockImplementation(async (_agent, action, { entity_id: id }) => {
    if (action === 'server')
      return { status: 'ok', server: { mods: mods.map(mod_id => ({ mod_id, folder: `@${mod_id}` })) } }
    if (action === 'mod') return { status: 'ok', parameters: { details: { downloaded: id !== 404 } } }
    if (action === 'remove_mod') mods = mods.filter(mod => mod !== id)
    fewest = Math.min(fewest, mods.length)
    const isRefused = action === 'download_mod' || (action === 'install_mod' && id === refused)
    if (action === 'install_mod' && !isRefused) mods = [...mods, id]
    return isRefused ? refusal : { status: 'ok' }
  })
  const list = wanted.map(id => ({ mod_id: id, title: String(id) }))
  await importMods('fra', 'dayz', { mods: list, skipped: 0, isReplacing: true })
  expect(mods).toEqual(left)
  expect(fewest).toBeGreaterThan(0) // whoever starts the server meanwhile would play without any
  const { text, duration } = notificationService.getNotifications().at(-1)!
  expect([text, duration]).toEqual([expect.stringContaining(said), 0])
})
