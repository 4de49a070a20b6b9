/*
 * Runs the download list and the wait for a download on fake time, with `askAgent` replaced. List
 * readings return what `lists.answer` gives, while pushes travel over the real bus into the same
 * list. That list belongs to the module and outlives a test, so it is emptied before each one, and
 * the shared connection is stored anew and signed in.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '../connections/registry'
import { wsBus } from '../connections/wsBus'
import type { Failure } from '../protocol/envelope'
import { MINUTE } from '../values/time'
import { newDownload, takeProgress } from './activeDownload'
import { downloadsOf, readDownloads } from './agentDownloads'
import { awaitDownload } from './awaitDownload'

/**
 * Hoisted because `vi.mock` moves above the imports and its factory needs this object. Tests
 * replace `answer`, which is looked up at each question.
 */
const lists = vi.hoisted(() => ({ answer: async (): Promise<unknown[]> => [] }))
vi.mock('../asking/askAgent', () => ({
  askAgent: async () => ({ status: 'ok', parameters: { downloads: await lists.answer() } }),
}))

const connection = newConnection({ name: 'fra', isConnected: true, isAuthenticated: true })

beforeEach(() => {
  vi.useFakeTimers()
  connection.isAuthenticated = true
  storeConnection(connection)
  downloadsOf('fra').active.clear()
  lists.answer = async () => []
})
afterEach(() => {
  dropConnection('fra')
  vi.useRealTimers()
})

const tell = (state: string, downloaded?: number, id = 7) =>
  wsBus.emit('data', {
    agent: 'fra',
    data: {
      action: 'download_status',
      type: 'mod_steam',
      id,
      parameters: { state, progress: downloaded === undefined ? undefined : { data: { downloaded } } },
    },
  })
const keys = () => [...downloadsOf('fra').active.keys()]

it('shows a steady rate through one pause of the agent', () => {
  const download = newDownload('title', '221100', 0, 0)
  // The third sample gives (7,000 - 5,000) / 1 s = 2,000. The first one without progress keeps
  // that rate, the second shows 0. Falling back to 6,000 bytes counts as 0 too, never as a
  // negative rate.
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

it('counts only what is loaded from the first message on, unless the start was seen', async () => {
  // These 5e9 bytes become `loadedBefore`, so a second later only the 1,000 new ones count.
  // Download 8 was seen to start, so its count begins at 0.
  lists.answer = async () => [{ type: 'mod_steam', id: 7, progress: { data: { downloaded: 5e9 } } }]
  await readDownloads('fra')
  tell('started', undefined, 8)
  vi.advanceTimersByTime(1_000)
  tell('progress', 5e9 + 1_000)
  tell('progress', 1_000, 8)
  for (const { calculated } of downloadsOf('fra').active.values())
    expect(calculated).toMatchObject({ currentDownloadRate: 1_000, effectiveDownloadRate: 1_000 })
  expect(keys()).toHaveLength(2)
})

it('finds the id of a download wherever the agent put it', async () => {
  lists.answer = async () => [
    { type: 'mod', id: 1, title: 'A mod' },
    { type: 'mod', identifier: '2', state: 'completed' },
    { type: 'mod', content: 3 },
    { type: 'title', title: 'dayz_pc' },
    { type: 'mod' },
    { id: 5 },
  ]
  await readDownloads('fra')
  expect(keys()).toEqual(['mod-1', 'mod-2', 'mod-3', 'title-dayz_pc'])
  expect(downloadsOf('fra').active.get('mod-2')).toMatchObject({ state: 'completed', content: '2' })
  expect(downloadsOf('ams').active.size).toBe(0)
})

it('removes what the agent no longer lists, but not what began after the question', async () => {
  tell('started', undefined, 1)
  // Without this millisecond the first download would have begun at the very time of the question,
  // and only older ones are removed.
  vi.advanceTimersByTime(1)
  let answer = (_: unknown[]) => {}
  lists.answer = () => new Promise(done => (answer = done))
  const reading = readDownloads('fra')
  vi.advanceTimersByTime(1)
  tell('started', undefined, 2)
  // `answer` is already the resolver here, since `readDownloads` runs up to the question before it
  // returns its promise.
  answer([])
  await reading
  expect(keys()).toEqual(['mod_steam-2'])
})

it('takes a finished download away after 5 s, but not one that has begun again meanwhile', () => {
  tell('started')
  tell('completed')
  tell('completed', undefined, 8) // never heard of
  expect(keys()).toEqual(['mod_steam-7'])
  vi.advanceTimersByTime(4_000)
  tell('started')
  // The first farewell timer fires at 5 s, within this step, and finds another object under the
  // key, so it removes nothing.
  vi.advanceTimersByTime(3_000)
  expect(downloadsOf('fra').active.get('mod_steam-7')).toMatchObject({ state: 'downloading' })
  tell('completed')
  vi.advanceTimersByTime(5_000)
  expect(keys()).toEqual([])
})

type Answer = boolean | Failure

function wait(isThere: () => Answer) {
  let end: string | undefined
  const askAgain = vi.fn(async () => undefined)
  const waiting = awaitDownload('fra', { key: 'mod_steam-7', isThere: async () => isThere(), askAgain })
  void waiting.then(result => (end = result))
  // The async variant lets promises settle between timers; without that the loop in
  // `awaitDownload` couldn't go on.
  return { pass: (ms: number) => vi.advanceTimersByTimeAsync(ms), end: () => end, askAgain }
}

it('waits as long as a download goes on, through a lost connection and lost answers', async () => {
  // Keeps the download listed whenever the list is read again; an empty answer would remove it.
  lists.answer = async () => [{ type: 'mod_steam', id: 7 }]
  let answer: Answer = false
  const { pass, end } = wait(() => answer)
  await pass(2 * MINUTE)
  tell('started')
  for (let downloaded = 1; downloaded < 4; downloaded++) {
    tell('progress', downloaded)
    // Each step stays below the 60 minutes a download may stand still, though the three together
    // exceed them.
    await pass(50 * MINUTE)
  }
  connection.isAuthenticated = false
  await pass(600 * MINUTE)
  connection.isAuthenticated = true
  lists.answer = async () => []
  tell('completed')
  answer = { status: 'error', error: 'expired', details: '' }
  await pass(MINUTE)
  expect(end()).toBeUndefined()
  answer = true
  await pass(5_000)
  expect(end()).toBe('done')
})

it('asks once more for what the agent has forgotten while it was away', async () => {
  const { pass, end, askAgain } = wait(() => false)
  tell('started')
  for (let loss = 0; loss < 2; loss++) {
    await pass(MINUTE)
    connection.isAuthenticated = false
    await pass(MINUTE)
    connection.isAuthenticated = true
    await pass(1_000)
    // Still one call after the second loss: a wait asks again only once.
    expect(askAgain).toHaveBeenCalledOnce()
    tell('started')
  }
  expect(end()).toBeUndefined()
})

// Each row holds the end, the answer of `isThere`, what happens, and the time until the end is
// due. `notStarted` has 5 s more, as the limit is checked only between pauses. For `incomplete`,
// 24 answers of false at 5 s intervals span 115 s, which fits into 2 minutes.
it.each<[string, Answer, () => void, number]>([
  ['notStarted', false, () => {}, 3 * MINUTE + 5_000],
  ['stalled', false, () => tell('started'), 60 * MINUTE],
  ['incomplete', false, () => tell('started'), 2 * MINUTE],
  [
    'refused',
    { status: 'error', error: 'mod-error', details: '' },
    () => (tell('started'), tell('completed')),
    0,
  ],
  ['ended', false, () => dropConnection('fra'), 5_000],
])('a download that doesn’t come ends as %s', async (expected, answer, happen, afterMs) => {
  lists.answer = async () => (expected === 'stalled' ? [{ type: 'mod_steam', id: 7 }] : [])
  const { pass, end } = wait(() => answer)
  await pass(0)
  happen()
  await pass(1)
  // Cleared only after the wait could see the download; otherwise it would count as never begun.
  if (expected === 'incomplete') downloadsOf('fra').active.clear()
  await pass(afterMs + 10)
  expect(end()).toBe(expected)
})
