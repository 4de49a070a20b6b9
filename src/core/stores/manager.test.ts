import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DownloadRecord } from '../protocol/downloads'
import { newDownload, takeProgress } from '../downloads/activeDownload'
import { useManagerStore } from './manager'
import { openTestPage } from './testPage'

/** What each agent lists; an agent that isn't here doesn't answer until it is. */
const lists = vi.hoisted(() => new Map<string, unknown[]>())
vi.mock('../connections/openConnection', () => ({ waitUntilReady: async () => {} }))
vi.mock('../asking/askAgent', () => ({
  askAgent: async (agent: string) => {
    await vi.waitUntil(() => lists.has(agent), { interval: 5 })
    return { status: 'ok', parameters: { downloads: lists.get(agent) } }
  },
}))

beforeEach(() => {
  lists.clear()
  openTestPage()
})
afterEach(() => {
  useManagerStore().stopDownloadResync()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('shows a steady rate through one pause of the agent', () => {
  const download = newDownload('title', '221100', 0)
  const rates = [
    [1_000, 1_000],
    [1_100, 5_000], // too soon for a sample, but what the next one starts from
    [2_100, 7_000],
    [3_100, 7_000],
    [4_100, 7_000],
    [5_100, 6_000],
  ].map(([now, downloaded]) => {
    takeProgress(download, { data: { downloaded } }, now!)
    return download.calculated.currentDownloadRate
  })
  expect(rates).toEqual([1_000, 1_000, 2_000, 2_000, 0, 0])
  expect(download.calculated.effectiveDownloadRate).toBeCloseTo(6_000 / 5.1)
})

it('finds the id of a download wherever the agent put it', async () => {
  const records: DownloadRecord[] = [
    { type: 'mod', id: 1, title: 'A mod' },
    { type: 'mod', identifier: '2', state: 'completed' },
    { type: 'mod', content: 3 },
    { type: 'title', title: 'dayz_pc' },
    { type: 'mod' },
    { id: 5 },
  ]
  lists.set('a', records)
  const manager = useManagerStore()
  await manager.setAgent('a')
  expect([...manager.activeDownloads.keys()]).toEqual(['mod-1', 'mod-2', 'mod-3', 'title-dayz_pc'])
  expect(manager.getDownload('mod-2')).toMatchObject({ state: 'completed', content: '2' })
  expect(manager.getDownload('mod-5')).toBe(false)
})

it('drops the answer of an agent that the operator has left', async () => {
  const manager = useManagerStore()
  const seeding = manager.setAgent('slow')
  lists.set('b', [{ type: 'mod', id: 2 }])
  await manager.setAgent('b')
  lists.set('slow', [{ type: 'mod', id: 1 }])
  await seeding
  expect([...manager.activeDownloads.keys()]).toEqual(['mod-2'])
})

it('removes what the agent no longer lists, but not what began after the question', async () => {
  lists.set('a', [{ type: 'mod', id: 1 }])
  const manager = useManagerStore()
  await manager.setAgent('a')
  await new Promise(done => setTimeout(done, 5))
  lists.delete('a')
  const resync = manager.syncDownloadsWithSteam()
  await new Promise(done => setTimeout(done, 5))
  manager.addDownload('mod-2', '2', 'mod')
  lists.set('a', [])
  await resync
  expect([...manager.activeDownloads.keys()]).toEqual(['mod-2'])
})
