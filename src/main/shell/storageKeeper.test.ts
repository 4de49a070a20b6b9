/*
 * Drives the storage keeper with plain objects in place of the page's storage and the host's file.
 * `isHeld` makes every write reject, and fake timers let the retries pass without waiting.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createStorageKeeper } from './storageKeeper'

let storage: Record<string, string>
let file: Record<string, string | null>
let isHeld: boolean
let keeper: ReturnType<typeof createStorageKeeper>

beforeEach(() => {
  vi.useFakeTimers()
  storage = {}
  file = {}
  isHeld = false
  keeper = createStorageKeeper(
    key => storage[key] ?? null,
    async changes => {
      if (isHeld) throw new Error('EPERM: operation not permitted')
      Object.assign(file, changes)
    },
  )
})
afterEach(() => void vi.useRealTimers())

function change(key: string, value: string) {
  storage[key] = value
  return keeper.keep([key])
}

it('brings what could not be written along with the next change, as it is then', async () => {
  isHeld = true
  await change('order', 'a,b')
  // The key is read again at the next sending, so the file gets null and never the outdated 'a,b'.
  delete storage.order
  isHeld = false
  await change('size', 'large')
  expect(file).toEqual({ order: null, size: 'large' })
})

it('tries again by itself while another program holds the file', async () => {
  isHeld = true
  await change('order', 'a,b')
  await expect(keeper.whenStored()).rejects.toThrow('could not be written')
  // `whenStored` has just restarted the wait, so retries fail at 5, 10 and 15 seconds; the one at
  // 20 falls into the next step.
  await vi.advanceTimersByTimeAsync(15_000)
  isHeld = false
  await vi.advanceTimersByTimeAsync(6_000)
  expect(file).toEqual({ order: 'a,b' })
  await keeper.whenStored()
  expect(vi.getTimerCount()).toBe(0)
})
