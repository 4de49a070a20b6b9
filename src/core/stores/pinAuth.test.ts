import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { loadTranslations } from '../texts/texts'
import { MINUTE } from '../values/time'
import { usePinAuthStore } from './pinAuth'
import { useSettingsStore } from './settings'
import { shareLock } from './sharedLock'
import { openTestPage } from './testPage'

beforeAll(() => loadTranslations('en'))
beforeEach(() => vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

async function openLocked(security: object = {}) {
  openTestPage({ velmora_manager_settings: { security: { pin: '123456', ...security } } })
  const settings = useSettingsStore()
  await settings.initialize()
  const auth = usePinAuthStore()
  auth.initialize()
  return { auth, settings }
}

function useMouse(event = 'mousemove') {
  document.dispatchEvent(new Event(event))
  vi.advanceTimersByTime(1_000)
}

it('waits longer after every wrong entry, up to a minute, and forgets it all with the right one', async () => {
  const { auth } = await openLocked()
  const waits = [1, 2, 4, 8, 16, 32, 60, 60]
  for (const [index, seconds] of waits.entries()) {
    await expect(auth.verifyPin('000000')).rejects.toThrow(index < 4 ? 'Incorrect PIN' : 'Too many failed')
    expect(auth.remainingBackoffTime).toBe(seconds)
    vi.advanceTimersByTime(seconds * 1_000 - 1)
    await expect(auth.verifyPin('123456')).rejects.toThrow('Please wait 1 seconds before trying again')
    vi.advanceTimersByTime(1)
  }
  expect(auth.promptAttempts).toBe(waits.length)
  await auth.verifyPin('123456')
  expect(auth).toMatchObject({ promptAttempts: 0, showPinPrompt: false, isSessionValid: true })
})

it.each(['mousemove', 'wheel'])('locks after the set time without input such as "%s"', async event => {
  const { auth } = await openLocked({ autoLockEnabled: true, inactivityTimeout: 1 })
  await auth.verifyPin('123456')
  vi.advanceTimersByTime(50_000)
  useMouse(event)
  vi.advanceTimersByTime(MINUTE - 1)
  expect(auth.isSessionValid).toBe(true)
  vi.advanceTimersByTime(1)
  expect(auth).toMatchObject({ isSessionValid: false, showPinPrompt: true, promptContext: 'inactivity' })
})

it('locks at the first input when the computer slept through the set time', async () => {
  const { auth } = await openLocked({ autoLockEnabled: true, inactivityTimeout: 1 })
  await auth.verifyPin('123456')
  vi.setSystemTime(Date.now() + 5 * MINUTE) // no timer runs meanwhile
  document.dispatchEvent(new Event('mousemove'))
  expect(auth.promptContext).toBe('inactivity')
})

it('hears input again when auto-lock is turned on while no PIN is asked at start-up', async () => {
  const { auth } = await openLocked({ inactivityTimeout: 1 })
  await auth.verifyPin('123456')
  document.dispatchEvent(new Event('mousedown')) // the press of the switch itself
  auth.setRequirePinOnStartup(false)
  vi.advanceTimersByTime(10 * MINUTE)
  auth.setAutoLockEnabled(true)
  for (let seconds = 0; seconds < 300; seconds += 50) {
    vi.advanceTimersByTime(49_000)
    useMouse()
  }
  expect(auth.isSessionValid).toBe(true)
})

it('locks after the set time also where no PIN is asked at start-up', async () => {
  const { auth } = await openLocked({
    autoLockEnabled: true,
    inactivityTimeout: 1,
    requirePinOnStartup: false,
  })
  expect(auth.showPinPrompt).toBe(false)
  vi.advanceTimersByTime(MINUTE)
  expect(auth.promptContext).toBe('inactivity')
  await auth.verifyPin('123456')
  auth.setRequirePinOnStartup(false)
  vi.advanceTimersByTime(MINUTE)
  expect(auth.showPinPrompt).toBe(true)
})

it('locks no more once the PIN is removed', async () => {
  const { auth, settings } = await openLocked({ autoLockEnabled: true })
  await auth.verifyPin('123456')
  await settings.removePin()
  vi.advanceTimersByTime(60 * MINUTE)
  useMouse()
  expect(auth.showPinPrompt).toBe(false)
})

it('begins unlocked beside an unlocked window, whatever else that one is telling', async () => {
  const { auth } = await openLocked()
  const beside = new BroadcastChannel('manager-lock')
  beside.onmessage = () => ['in use', 'unlocked'].forEach(message => beside.postMessage(message))
  await shareLock(auth, true)
  beside.close()
  expect(auth.showPinPrompt).toBe(false)
})

it.each([
  [Number.NaN, 15],
  ['', 15],
  [0, 1],
  [500, 120],
])('takes %s minutes as %i', async (entered, minutes) => {
  const { auth } = await openLocked()
  auth.setInactivityTimeout(entered)
  expect(auth.inactivityTimeout).toBe(minutes)
})
