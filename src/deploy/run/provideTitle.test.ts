/*
 * Drives provideTitle against a mocked agent under fake timers, so that minutes of polling pass at
 * once. The mock derives the title's status from the milliseconds since the start and counts the
 * manifest requests. The tests share that one object; beforeEach puts back all of it but
 * `statusAt`, which a test that depends on it has to set.
 */
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '@/core/connections/registry'
import { newDownload, takeProgress } from '@/core/downloads/activeDownload'
import { downloadsOf } from '@/core/downloads/agentDownloads'
import type { TitleStatus } from '@/core/protocol/titles'
import { loadTranslations } from '@/core/texts/texts'
import { MINUTE } from '@/core/values/time'
import { provideTitle } from './provideTitle'

/**
 * The mock's factory runs while the imports load, so the state it reads must be hoisted as well.
 */
const agent = vi.hoisted(() => ({
  manifest: { status: 'ok' } as object,
  manifestsAsked: 0,
  status: undefined as object | undefined,
  statusAt: (_ms: number): object => ({}),
  start: 0,
}))
vi.mock('./askDuringRun', () => ({
  askDuringRun: async (_: string, action: string) =>
    action === 'titles_status'
      ? (agent.status ?? {
          status: 'ok',
          titles: [{ title: 'valheim', ...agent.statusAt(Date.now() - agent.start) }],
        })
      : (agent.manifestsAsked++, agent.manifest),
}))

beforeAll(() => loadTranslations('en'))
beforeEach(() => {
  vi.useFakeTimers()
  // Read after the clock is faked, so that start and elapsed time are on the same clock.
  agent.start = Date.now()
  agent.manifest = { status: 'ok' }
  agent.manifestsAsked = 0
  agent.status = undefined
})
afterEach(() => void vi.useRealTimers())

const refusal = { status: 'error', error: 'no-space', details: 'The disk is full' }
/**
 * during(1, 9_000) shows nothing at 0 ms, a download from 1 to 8,999 ms and the title from 9,000
 * ms. Starting at 1 makes the first look find nothing, so the manifest gets requested.
 */
const during =
  (from: number, to: number) =>
  (ms: number): TitleStatus => ({
    downloading: ms >= from && ms < to,
    downloaded: ms >= to,
  })

// The times are the limits, not the exact ends. The cancelled download is last seen by the poll at
// 29 s, and the 10 s gap is first exceeded at 41 s, not 39 s. Standing still counts from 5 s and
// ends at about 607 s. The tolerance of 8 s covers both.
it.each([
  ['is there already', { statusAt: () => ({ downloaded: true }) }, undefined, 0],
  [
    'comes although the agent was slow to answer',
    { manifest: refusal, statusAt: during(1, 9_000) },
    undefined,
    9_000,
  ],
  ['is refused', { manifest: refusal, statusAt: () => ({}) }, 'no-space', 5_000],
  ['never begins', { statusAt: () => ({}) }, 'Failed to start title download', 5_000],
  [
    'is cancelled',
    { statusAt: (ms: number) => ({ downloading: ms > 0 && ms < 30_000 }) },
    'Title download appears to have failed for valheim',
    39_000,
  ],
  [
    'stands still',
    { statusAt: (ms: number) => ({ downloading: ms > 0 }) },
    'Timeout waiting for title valheim download',
    10 * MINUTE,
  ],
])('a title that %s', async (_, behaviour, error, afterMs) => {
  Object.assign(agent, behaviour)
  // Not awaited before the clock is advanced, or it would never settle. The end is noted in
  // `then`, because afterwards the clock stands at 12 minutes.
  const provided = provideTitle('fra', 'valheim', 'public', () => {}).then(failure => [
    failure?.error,
    Date.now() - agent.start,
  ])
  await vi.advanceTimersByTimeAsync(12 * MINUTE)
  const [reason, tookMs] = await provided
  expect(reason).toBe(error)
  expect(Math.abs(Number(tookMs) - afterMs)).toBeLessThan(8_000)
})

it('a title that the agent forgot when it restarted is asked for once more', async () => {
  const connection = newConnection({ name: 'fra', websocket: {} as WebSocket })
  storeConnection(connection)
  // Another websocket object is how waitForTitle notices that the agent was away.
  setTimeout(() => (connection.websocket = {} as WebSocket), 20_000)
  agent.statusAt = ms => ({ downloading: ms > 0 && (ms < 20_000 || agent.manifestsAsked > 1) && ms < 60_000 })
  const provided = provideTitle('fra', 'valheim', 'public', () => {})
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  expect((await provided)?.error).toBe('Title download appears to have failed for valheim')
  expect(agent.manifestsAsked).toBe(2)
  dropConnection('fra')
})

it('whoever may not read what is installed leaves it to the agent', async () => {
  agent.status = { status: 'error', error: 'permission-denied', details: '' }
  expect(await provideTitle('fra', 'valheim', 'public', () => {})).toBeUndefined()
})

it('a long download may take its time as long as it moves', async () => {
  agent.statusAt = during(1, 40 * MINUTE)
  const download = newDownload('title', 'valheim', Date.now())
  // waitForTitle looks progress up under this key. The percentage stays at 1, so only the growing
  // count, every 5 minutes, keeps the 10 minute limit from striking.
  downloadsOf('fra').active.set('title-valheim', download)
  let downloaded = 0
  const moves = setInterval(
    () => takeProgress(download, { percentage: 1, data: { downloaded: ++downloaded } }, Date.now()),
    5 * MINUTE,
  )
  const provided = provideTitle('fra', 'valheim', 'public', () => {})
  await vi.advanceTimersByTimeAsync(41 * MINUTE)
  clearInterval(moves)
  expect(await provided).toBeUndefined()
})
