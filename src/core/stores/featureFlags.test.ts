/*
 * Exercises the feature flag store against stored records, in desktop and browser mode. Each test
 * opens a page with an optional record, initializes the store and compares what the store answers
 * with what it has written back.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { useFeatureFlagsStore } from './featureFlags'
import { openTestPage } from './testPage'

const KEY = 'velmora_manager_feature_flags'

/**
 * The record and the desktop stub must be in place before initialize, which loads and saves at
 * once. The returned record function reads storage again on each call, so it also shows later
 * writes.
 */
function openFlags(mode: 'desktop' | 'browser', stored?: unknown) {
  const page = openTestPage(stored === undefined ? {} : { [KEY]: stored })
  if (mode === 'desktop') vi.stubGlobal('desktopAPI', {})
  const flags = useFeatureFlagsStore()
  flags.initialize()
  return { flags, record: () => page.read(KEY) }
}

afterEach(() => {
  // A desktopAPI left behind would turn the browser test into a desktop one.
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('takes from a stored record only what is known, fits and may be chosen', () => {
  const { flags, record } = openFlags('desktop', {
    desktop_oauth: 'false',
    desktop_auto_update: 1,
    firewall_manager_windows: false,
    gone: true,
  })
  // The text 'false' is converted, while the number 1 doesn't fit and leaves the default true. The
  // forced flag ignores its stored false.
  expect(flags.isEnabled('desktop_oauth')).toBe(false)
  expect(flags.isEnabled('desktop_auto_update')).toBe(true)
  expect(flags.isEnabled('firewall_manager_windows')).toBe(true)
  expect(Object.keys(record())).toEqual(flags.definitions.map(({ key }) => key))
})

it('changes one flag and leaves the others as another manager has stored them', () => {
  const { flags, record } = openFlags('desktop')
  // Changes storage behind the store, whose own values still hold true for desktop_auto_update;
  // saving those without loading again would undo this.
  localStorage.setItem(KEY, JSON.stringify({ ...record(), desktop_auto_update: false }))
  flags.setValue('desktop_oauth', false)
  expect(record()).toMatchObject({ desktop_auto_update: false, desktop_oauth: false })
})

it('turns off and locks in a browser what only the desktop can do', () => {
  const { flags, record } = openFlags('browser', { desktop_native_files: true })
  expect(flags.isEnabled('desktop_native_files')).toBe(false)
  expect(flags.setValue('desktop_native_files', true)).toBe(false)
  // Six flags default to true; four of them need the desktop, which leaves the two forced ones.
  expect(Object.values(record()).filter(value => value === true)).toHaveLength(2)
  expect(flags.setValue('firewall_manager_linux', true)).toBe(true)
  expect(record().firewall_manager_linux).toBe(true)
})

it.each([
  ['1.1.39', false],
  ['1.1.40', true],
  ['1.2', true],
  [undefined, false],
])('offers mod management on agent %s: %s', (version, isAvailable) => {
  // A stored text instead of a record falls back to the defaults, so only the version decides
  // here.
  const { flags } = openFlags('desktop', 'damaged')
  const key = 'preview_1_1_40_oxide_harmony_mod_management'
  expect(flags.isAvailable(key, version)).toBe(isAvailable)
  expect(flags.setValue(key, false)).toBe(false)
})
