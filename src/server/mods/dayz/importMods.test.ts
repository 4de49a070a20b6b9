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
  ['the old ones are named when the agent refuses those that could be had', [404, 500], [], '@7 (7) removed'],
])('%s', async (_, wanted, left, said) => {
  let mods = [7, 8]
  const duringDownloads: number[][] = []
  const refusal = { status: 'error', error: 'steam-error', details: '' }
  ask.mockImplementation(async (_agent, action, { entity_id: id }) => {
    if (action === 'server')
      return { status: 'ok', server: { mods: mods.map(mod_id => ({ mod_id, folder: `@${mod_id}` })) } }
    if (action === 'mod') return { status: 'ok', parameters: { details: { downloaded: id !== 404 } } }
    if (action === 'download_mod') duringDownloads.push(mods)
    if (action === 'remove_mod') mods = mods.filter(mod => mod !== id)
    const isRefused = action === 'download_mod' || (action === 'install_mod' && id >= 500)
    if (action === 'install_mod' && !isRefused) mods = [...mods, id]
    return isRefused ? refusal : { status: 'ok' }
  })
  const list = wanted.map(id => ({ mod_id: id, title: String(id) }))
  await importMods('fra', 'dayz', { mods: list, skipped: 0, isReplacing: true })
  expect([mods, duringDownloads]).toEqual([left, [[7, 8]]])
  const { text, duration } = notificationService.getNotifications().at(-1)!
  expect([text, duration]).toEqual([expect.stringContaining(said), 0])
})
