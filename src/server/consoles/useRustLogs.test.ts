import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { Failure } from '@/core/protocol/envelope'
import type { FolderListing } from '@/core/servers/listFolder'
import { readListing } from '@/core/servers/serverFiles'
import { useRustLogs } from './useRustLogs'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

const failure = { status: 'error', error: 'expired', details: '' } as Failure
const folderWith = (...names: string[]): FolderListing => {
  const filetree = Object.fromEntries(names.map(name => [`logs/${name}`, true]))
  return { status: 'ok', entries: readListing({ filetree }, { root: 'logs' }), wasListed: true }
}

function searchIn(...answers: (FolderListing | Failure)[]) {
  const list = vi.fn(async () => (answers.length > 1 ? answers.shift()! : answers[0]!))
  return { list, logs: effectScope().run(() => useRustLogs(list, () => true))! }
}

it('asks again with growing pauses, gives up, and begins anew when it is told to or after a rest', async () => {
  const { list, logs } = searchIn(failure)
  await logs.find()
  for (const [retry, seconds] of [1, 2, 4, 8].entries()) {
    expect(logs.state.message).toBe(`Request failed. Retry ${retry + 1}/5 in ${seconds}s...`)
    expect(logs.isResting()).toBe(true) // the pause isn't cut short
    await vi.advanceTimersByTimeAsync(seconds * 1_000)
    expect(list).toHaveBeenCalledTimes(retry + 2)
  }
  expect(logs.state.message).toBe('Max retries (5) exceeded. Circuit breaker activated.')

  await vi.advanceTimersByTimeAsync(10_200)
  await logs.find()
  expect(logs.state.message).toBe('Circuit breaker open. Retrying in 20s')
  expect(list).toHaveBeenCalledTimes(5)
  await vi.advanceTimersByTimeAsync(20_000)
  await logs.find()
  expect(logs.state.message).toBe('Request failed. Retry 1/5 in 1s...')
})

it('forgets failures once a listing came', async () => {
  const { logs } = searchIn(
    failure,
    failure,
    folderWith('VelmoraRustLogfile-2024-05-02T09-15-00.log'),
    failure,
  )
  await logs.find()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(logs.state).toMatchObject({ file: 'logs/VelmoraRustLogfile-2024-05-02T09-15-00.log', message: '' })
  await logs.find()
  expect(logs.state.message).toContain('Retry 1/5')
})

it('rests after it found nothing three times', async () => {
  const { logs } = searchIn(folderWith('server.log'))
  for (const isResting of [false, false, true]) {
    await logs.find()
    expect(logs.isResting()).toBe(isResting)
  }
  logs.reset()
  expect(logs.isResting()).toBe(false)
})
