import { expect, it, vi } from 'vitest'
import { loadTranslations } from '@/core/texts/texts'
import { reindexMods } from './reindexMods'

const { asked, told } = vi.hoisted(() => ({ asked: vi.fn(), told: vi.fn() }))
vi.mock('@/core/asking/askThroughLoss', () => ({ askThroughLoss: asked }))
vi.mock('@/core/notifications/notificationService', () => ({ notify: told }))

it('names a mod that an agent refused to remove when it was asked again after a lost connection', async () => {
  await loadTranslations('en')
  asked.mockImplementation(async (_agent, action) => ({
    status: 'error',
    wasRepeated: action === 'remove_mod',
    ...(action === 'remove_mod'
      ? { error: 'server-locked', details: '' }
      : { error: 'mod-error', details: 'Already installed' }),
  }))
  await reindexMods('fra', 'arma', [{ id: 'A1', name: 'Winter' } as never], () => undefined)
  expect(told).toHaveBeenCalledWith(
    expect.objectContaining({ type: 'error', text: expect.stringContaining('[server-locked]') }),
  )
})
