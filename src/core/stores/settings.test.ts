import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { loadTranslations } from '../texts/texts'
import { useSettingsStore } from './settings'
import { defaultSettings } from './settingsDefaults'
import { openTestPage } from './testPage'

const SETTINGS = 'velmora_manager_settings'
const pinRecord = { salt: 'c2FsdA==', digest: 'ZGlnZXN0', iterations: 1 }

async function openSettings(settings?: object, hostFile?: object) {
  const page = openTestPage(settings && { [SETTINGS]: settings })
  if (hostFile) vi.stubGlobal('desktopAPI', { appSettings: { get: async () => hostFile } })
  const store = useSettingsStore()
  await store.initialize()
  return { store, page }
}

beforeAll(() => loadTranslations('en'))
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('completes the record of an older version and keeps what it does not know', async () => {
  const { store, page } = await openSettings({
    appearance: { theme: 'light' },
    behavior: { confirmations: { modRemoval: false } },
    security: { inactivityTimeout: 500 },
    privacy: 'edited by hand',
    fromANewerVersion: { kept: true },
  })
  const expected = defaultSettings()
  expected.appearance.theme = 'light'
  expected.behavior.confirmations.modRemoval = false
  expected.security.inactivityTimeout = 120
  expect(store.settings).toEqual({ ...expected, fromANewerVersion: { kept: true } })

  await store.save()
  expect(page.read(SETTINGS).fromANewerVersion).toEqual({ kept: true })
  expect(page.read('velmora_manager_preferences').userId).toMatch(/^user_\d+_[0-9a-z]+$/)
})

it('undoes nothing that another manager has saved meanwhile', async () => {
  const { store, page } = await openSettings({ appearance: { theme: 'dark' } })
  await store.save()
  const theirs = page.read(SETTINGS)
  theirs.security.pin = pinRecord
  theirs.privacy.hidePasswords = true
  localStorage.setItem(SETTINGS, JSON.stringify(theirs))

  store.updateSetting('appearance.theme', 'light')
  await store.save()
  expect(page.read(SETTINGS)).toMatchObject({
    appearance: { theme: 'light' },
    security: { pin: pinRecord },
    privacy: { hidePasswords: true },
  })
  expect(store.isPinSet).toBe(true)
  await store.removePin()
  expect(page.read(SETTINGS).security.pin).toBeNull()
})

const gateway = 'gateway.torvex-ru.example'
it.each([
  ['the host wins', { operatingRegion: 'russia' }, 'world', true, 'russia', true, gateway],
  [
    'a chosen source stays',
    { operatingRegion: 'russia' },
    'russia',
    true,
    'russia',
    true,
    'ru.torvex.example',
  ],
  ['the host completes the set-up', { setupCompleted: true }, 'world', false, 'world', true, undefined],
  ['the host never undoes it', { setupCompleted: false }, 'world', true, 'world', true, undefined],
  ['an old host name hints', {}, null, false, 'russia', false, 'ru.torvex.example'],
])('region: %s', async (_rule, hostFile, region, isSetUp, expectedRegion, expectedSetUp, source) => {
  const advanced = source && source !== gateway ? { contentSource: source } : {}
  const { store } = await openSettings(
    { region: { operatingRegion: region, setupCompleted: isSetUp }, advanced },
    hostFile,
  )
  expect(store.operatingRegion).toBe(expectedRegion)
  expect(store.isSetupComplete).toBe(expectedSetUp)
  if (source) expect(store.settings.advanced.contentSource).toBe(source)
})

it('imports what a document holds, resets the other groups and leaves the server lists alone', async () => {
  const { store } = await openSettings({
    serverManagement: { enableDragDrop: false },
    privacy: { hidePasswords: true },
  })
  await store.importSettings({
    settings: { appearance: { theme: 'auto' }, serverManagement: { enableDragDrop: true } },
  })
  expect(store.currentTheme).toBe('auto')
  expect(store.hidePasswords).toBe(false)
  expect(store.isDragDropEnabled).toBe(false)

  for (const document of [['a', 'list'], { name: 'some other file' }, { settings: 'none' }])
    await expect(store.importSettings(document)).rejects.toThrow('Invalid settings data structure')
  await store.importSettings({ settings: { security: { pin: { salt: 'nothing can match this' } } } })
  expect(store.isPinSet).toBe(false)
})

it('unlocks with the digits that an earlier version stored, and keeps them no longer', async () => {
  const { store, page } = await openSettings({ security: { pin: '271828' } })
  expect(await store.matchesPin('271829')).toBe(false)
  expect(await store.matchesPin('271828')).toBe(true)
  await vi.waitFor(() => expect(page.read(SETTINGS)?.security.pin).toHaveProperty('salt'), 10_000)
  expect(JSON.stringify([page.read(SETTINGS), store.exportSettings().data])).not.toContain('271828')
  expect(await store.matchesPin('271829')).toBe(false)
  expect(await store.matchesPin('271828')).toBe(true)
})

it('sets and changes a PIN only as it should be', async () => {
  const { store } = await openSettings()
  for (const pin of ['12345', '12345a', '1234567', '１２３４５６'])
    await expect(store.setPin(pin)).rejects.toThrow('PIN must be exactly 6 digits')
  await store.setPin('123456')
  await expect(store.changePin('000000', '654321')).rejects.toThrow('Current PIN is incorrect')
  expect(await store.matchesPin('123456')).toBe(true)

  vi.stubGlobal('crypto', {}) // a page that came over plain HTTP from another computer
  await expect(store.setPin('654321')).rejects.toThrow('HTTPS')
})

it('has no PIN that could not be stored', async () => {
  const { store } = await openSettings()
  localStorage.setItem = () => {
    throw new Error('full')
  }
  await expect(store.setPin('123456')).rejects.toThrow('Failed to save some settings')
  expect(store.isPinSet).toBe(false)
  expect(store.hasUnsavedChanges).toBe(true)
})

it.each([
  ['a first PIN', null, '123456'],
  ['another PIN', pinRecord, '123456'],
  ['no PIN any more', pinRecord, null],
])('%s that the host could not write comes true at no later start', async (_change, pin, wanted) => {
  const { store, page } = await openSettings({ security: { pin } })
  const whenStored = vi.fn(async () => {}).mockRejectedValueOnce(new Error('disk full'))
  vi.stubGlobal('hostIpc', { whenStored })
  await expect(wanted ? store.setPin(wanted) : store.removePin()).rejects.toThrow('disk full')
  expect(page.read(SETTINGS).security).toEqual({ ...defaultSettings().security, pin })
  expect(store.currentPin).toEqual(pin)
})

it('keeps what was changed while the host still wrote marked as unsaved', async () => {
  const { store } = await openSettings()
  let written = () => {}
  vi.stubGlobal('hostIpc', { whenStored: () => new Promise<void>(done => (written = done)) })
  store.updateSetting('privacy.hidePasswords', true)
  const saving = store.save()
  await Promise.resolve()
  store.updateSetting('privacy.hideIpAddresses', true)
  written()
  await saving
  expect(store.hasUnsavedChanges).toBe(true)
})
