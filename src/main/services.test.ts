import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises'
import { createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { AppSettings } from '@/bridge/channels'
import { OPERATING_REGIONS } from '@/bridge/regions'
import { OutsideServices } from '../../simulator/outside'
import { memoryKeyring } from '../../simulator/services/keyring'
import { createServices } from './services'
import { fillByHost } from './shell/savedFiles'
import type { DesktopNotification, ShellWindow } from './shell/shell'
import { HOUR } from './time'

const [world, russia] = OPERATING_REGIONS as [(typeof OPERATING_REGIONS)[0], (typeof OPERATING_REGIONS)[0]]

let folder: string
let worldHost: OutsideServices
let russianHost: OutsideServices
let settings: AppSettings
const stops: (() => Promise<void>)[] = []

beforeEach(async () => {
  for (const level of ['log', 'debug', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  folder = await mkdtemp(join(tmpdir(), 'velmora-services-'))
  worldHost = await new OutsideServices().start()
  russianHost = await new OutsideServices().start()
  worldHost.replies['GET /workshop/dayz.json'] = { body: [{ id: 1, name: 'World' }, { name: 'no id' }] }
  russianHost.replies['GET /workshop/dayz.json'] = { body: [{ id: '1', name: 'Russia' }] }
  settings = {}
})
afterEach(async () => {
  for (const stop of stops.splice(0)) await stop()
  await worldHost.stop()
  await russianHost.stop()
  await rm(folder, { recursive: true })
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const window = { saveFile: vi.fn(), notify: vi.fn(async () => {}), focus: vi.fn(async () => {}) }
const from = window as unknown as ShellWindow
let isFocused = true

function startHost({ outside = worldHost.url, contentHosts = {} as Record<string, string> } = {}) {
  const services = createServices({
    userDataDir: folder,
    version: '1.2.3',
    isPackaged: false,
    icon: 'icon.png',
    addresses: {
      originOf: hostName =>
        contentHosts[hostName] ??
        { [world.contentSource]: worldHost.url, [russia.contentSource]: russianHost.url }[hostName] ??
        `https://${hostName}`,
      countryEcho: outside,
      ipData: outside,
      account: { enabled: false, authorizeBase: outside, apiBase: outside, clientId: '' },
    },
    settings: {
      getAppSetting: async key => settings[key] ?? null,
      setAppSetting: async (key, value) => void (settings = { ...settings, [key]: value }),
    },
    secrets: memoryKeyring(),
    windows: () => [],
    mainWindow: () => from,
    isMainWindowFocused: () => isFocused,
    open: async () => {},
  })
  stops.push(services.close)
  return services
}

const asked = (host: OutsideServices, path: string) =>
  host.requests.filter(request => request.path === path).length

describe('the operating region', () => {
  it('decides from its first start on where catalogues come from', async () => {
    settings = { operatingRegion: 'russia' }
    const { answers, prepare, updateHost } = startHost()
    await prepare()
    expect(asked(worldHost, '/workshop/dayz.json')).toBe(0)
    expect(await answers.requestModInfo(from, 'dayz', 1)).toEqual({ id: '1', name: 'Russia' })
    expect(asked(russianHost, '/workshop/dayz.json')).toBe(1) // the question waited for what was coming
    expect(await answers['get-geo-country']()).toBe('DE')
    expect(updateHost()).toBe(russia.updateHost)
  })

  it('moves the next catalogue to its host and is remembered', async () => {
    const { answers, prepare, updateHost } = startHost()
    await prepare()
    expect(await answers['set-operating-region'](from, 'russia')).toEqual({
      success: true,
      region: { id: 'russia', contentSource: russia.contentSource, updateHost: russia.updateHost },
    })
    answers.clearModDataCache(from, 'dayz')
    expect(await answers.requestModList(from, 'dayz', true)).toEqual([{ id: '1', name: 'Russia' }])
    expect(settings.operatingRegion).toBe('russia')
    expect(updateHost()).toBe(russia.updateHost)
  })

  it('and its content hosts are only those that the manager knows', async () => {
    const { answers } = startHost()
    const refused = { success: false, error: 'Invalid domain' }
    for (const hostName of ['evil.example', `https://${russia.contentSource}`, `${russia.contentSource}/x`])
      expect(answers['set-content-source'](from, hostName)).toEqual(refused)
    expect(await answers['set-operating-region'](from, 'moon')).toMatchObject({ success: false })
    expect(answers['get-content-source']()).toBe(world.contentSource)
    expect(settings).toEqual({})
  })
})

describe('workshop catalogues', () => {
  it('are cached, found by id of either type, and fetched anew on demand', async () => {
    const { answers } = startHost()
    expect(await answers.requestModInfo(from, 'dayz', '1')).toMatchObject({ name: 'World' })
    expect(answers.getModDataTimestamp(from, 'dayz')).toBeNull()
    expect(await answers.requestModList(from, 'dayz', true)).toHaveLength(2)
    expect(asked(worldHost, '/workshop/dayz.json')).toBe(1)

    worldHost.replies['GET /workshop/dayz.json'] = { body: [{ id: 2, name: 'New' }] }
    await answers.requestModList(from, 'dayz', false)
    expect(await answers.getModInfoCache(from, 'dayz')).toEqual({ 2: { id: 2, name: 'New' } })
    expect(answers.getModDataTimestamp(from, 'dayz')).toBeGreaterThan(0)
  })

  it('are all renewed every hour', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const { answers, prepare } = startHost()
    await prepare()
    worldHost.replies['GET /workshop/rust.json'] = { body: [{ id: 3, name: 'Old' }] }
    expect(await answers.requestModInfo(from, 'rust', 3)).toMatchObject({ name: 'Old' })
    worldHost.replies['GET /workshop/rust.json'] = { body: [{ id: 3, name: 'New' }] }
    vi.advanceTimersByTime(HOUR)
    await vi.waitFor(async () =>
      expect(await answers.requestModInfo(from, 'rust', 3)).toMatchObject({ name: 'New' }),
    )
  })

  it.each([
    ['a refusal', { status: 503, body: [] }],
    ['no JSON', { body: '<html>' }],
    ['no list', { body: { error: 'moved' } }],
  ])('stay as they were after %s', async (_case, reply) => {
    const { answers } = startHost()
    await answers.requestModList(from, 'dayz', true)
    worldHost.replies['GET /workshop/dayz.json'] = reply
    expect(await answers.requestModList(from, 'dayz', false)).toEqual([])
    expect(await answers.requestModList(from, 'dayz', true)).toHaveLength(2)
  })

  it('of the previous region do not stand for the new one when they come late', async () => {
    const { answers } = startHost()
    const late = answers.requestModList(from, 'dayz', true)
    await answers['set-operating-region'](from, 'russia')
    expect(await answers.requestModInfo(from, 'dayz', 1)).toMatchObject({ name: 'Russia' })
    await late
    expect(await answers.requestModInfo(from, 'dayz', 1)).toMatchObject({ name: 'Russia' })
  })
})

it('neither the window nor the country waits long for silent outside services', async () => {
  const silent: Server = createServer(() => {})
  await new Promise<void>(done => silent.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(silent.address() as { port: number }).port}`
  try {
    const start = Date.now()
    const { answers, prepare } = startHost({ outside: url, contentHosts: { [world.contentSource]: url } })
    await prepare()
    expect(Date.now() - start).toBeLessThan(1_000)
    expect(await answers['get-geo-country']()).toBe(null)
    expect(Date.now() - start).toBeLessThan(6_000)
  } finally {
    silent.close()
  }
}, 10_000)

it('asks once whose network an address belongs to, and only for addresses', async () => {
  const { answers } = startHost()
  worldHost.replies['GET /json/192.0.2.7'] = { status: 500 }
  expect(await answers.ipdata(from, '192.0.2.7')).toBe(false)
  worldHost.replies['GET /json/192.0.2.7'] = {
    body: { as: 'AS1', org: 'Org', isp: 'Isp', countryCode: 'FR' },
  }
  const expected = { as: { string: 'AS1', org: 'Org', isp: 'Isp' }, country_code: 'FR' }
  expect(await answers.ipdata(from, '192.0.2.7')).toEqual(expected)
  expect(await answers.ipdata(from, '192.0.2.7')).toEqual(expected)
  expect(asked(worldHost, '/json/192.0.2.7')).toBe(2)

  expect(await answers.ipdata(from, '../admin')).toBe(false)
  expect(worldHost.requests).toHaveLength(2)
})

it('carries requests of the page with their method, headers and body', async () => {
  const { answers } = startHost()
  worldHost.replies['POST /echo'] = ({ headers, body }) => ({
    status: 418,
    body: `${headers['x-mark']}: ${body}`,
  })
  const reply = await answers['make-http-request'](from, {
    hostname: world.contentSource,
    path: '/echo?x=1',
    method: 'POST',
    headers: { 'X-Mark': 'mine' },
    body: 'grüße',
  })
  expect(reply).toMatchObject({ statusCode: 418, body: 'mine: grüße' })

  await worldHost.stop()
  await expect(answers['make-http-request'](from, { hostname: world.contentSource })).rejects.toThrow()
  await worldHost.start()
})

it.each([
  ['text', 'grüße', Buffer.from('grüße')],
  ['numbers', [0, 255, 7], Buffer.from([0, 255, 7])],
  ['bytes', Uint8Array.from([1, 2]), Buffer.from([1, 2])],
])('saves %s where the operator chooses', async (_case, data, expected) => {
  const { answers } = startHost()
  const path = join(folder, 'saved.bin')
  window.saveFile.mockResolvedValueOnce(fillByHost(path))
  expect(await answers.save_file(from, data, 'saved.bin')).toEqual({ success: true })
  expect(await readFile(path)).toEqual(expected)

  window.saveFile.mockResolvedValueOnce(null)
  expect(await answers.save_file(from, data, 'saved.bin')).toEqual({ success: false, canceled: true })
  window.saveFile.mockResolvedValueOnce(fillByHost(folder))
  expect(await answers.save_file(from, data, 'saved.bin')).toMatchObject({ error: expect.any(String) })
})

it('ends only when a file that is being saved is whole', async () => {
  const { answers, close } = startHost()
  const path = join(folder, 'backup.zip')
  window.saveFile.mockResolvedValueOnce(fillByHost(path))
  const saved = answers.save_file(from, Buffer.alloc(50_000_000), 'backup.zip')
  await vi.waitFor(async () => expect(String(await readdir(folder))).toContain('backup.zip'), { interval: 1 })
  await close()
  expect((await stat(path)).size).toBe(50_000_000)
  await saved
})

it('notifies operators who look elsewhere, and brings them back with a click', async () => {
  const { answers } = startHost()
  const notify = (ignoreFocus = false) => answers['show-notification'](from, { body: 'Done', ignoreFocus })

  isFocused = true
  expect(await notify()).toEqual({ success: true, shown: false, reason: 'Window is focused' })
  expect(window.notify).not.toHaveBeenCalled()
  expect(await notify(true)).toEqual({ success: true, shown: true })

  isFocused = false
  await notify()
  const [notification, onClick] = window.notify.mock.lastCall as unknown as [DesktopNotification, () => void]
  expect(notification).toMatchObject({ title: 'Velmora Manager', body: 'Done', icon: 'icon.png' })
  onClick()
  expect(window.focus).toHaveBeenCalled()
})
