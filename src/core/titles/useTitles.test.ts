import { expect, it, vi } from 'vitest'
import { useTitles } from './useTitles'

const agent = vi.hoisted(() => ({ titles: [{ title: 'rust_pc', downloaded: true }] }))
vi.mock('../asking/askAgent', () => ({ askAgent: async () => ({ status: 'ok', titles: agent.titles }) }))

it('shows a removed branch only for as long as the agent is still deleting it', async () => {
  const { loadStatus, statusOf, forget } = useTitles('fra')
  const isThere = async () => {
    await loadStatus()
    return statusOf('rust_pc').downloaded
  }
  expect(await isThere()).toBe(true)
  forget('rust_pc')
  expect(await isThere()).toBe(true)
  agent.titles = []
  expect(await isThere()).toBe(false)
})
