import { readFile, rename, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo, type Server } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { OutsideServices } from '../simulator/outside'
import { AccountService } from '../simulator/services/accountService'
import { memoryKeyring } from '../simulator/services/keyring'
import { createUserData } from '../simulator/userData'
import type { DesktopApi, HostFunctions, HostIpc } from '../src/bridge/page'
import { OPERATING_REGIONS } from '../src/bridge/regions'
import { startManager, type Manager, type ManagerOptions } from '../src/main/start'
import { isHeadless } from './harness/headless'

const [world, russia] = OPERATING_REGIONS

let userData: Awaited<ReturnType<typeof createUserData>>
let outside: OutsideServices
let manager: Manager | undefined
const keyring = memoryKeyring()

beforeEach(async () => {
  userData = await createUserData([])
  outside = await new OutsideServices().start()
})
afterEach(async () => {
  await manager?.stop()
  await outside.stop()
  await userData.remove()
})

function addressesAt(url: string) {
  const account = { enabled: true, authorizeBase: url, apiBase: url, clientId: '' }
  return { originOf: () => url, countryEcho: url, ipData: url, account }
}

async function start(options: Partial<ManagerOptions> = {}) {
  manager = await startManager({
    userDataDir: userData.path,
    pageDir: 'build/page',
    headless: isHeadless,
    secrets: keyring,
    addresses: addressesAt(outside.url),
    openOutside: async () => {},
    ...options,
  })
}

interface PageSide {
  desktopAPI: DesktopApi
  hostIpc: HostIpc
  exfunctions: HostFunctions
  /** What the page heard from the host. */
  heard: unknown[]
}

/** Runs a function in the page of the main window. It sees only its argument and the page's globals. */
async function inPage<T, A = undefined>(run: (page: PageSide, argument: A) => T, argument?: A) {
  const script = `return (${run})(globalThis, ${JSON.stringify(argument)})`
  return (await manager!.mainWindow()!.evaluate(script)) as Awaited<T>
}

test('an operator saves a large file where the dialog says', async () => {
  const path = join(userData.path, 'backup.zip')
  await start({ answerSaveDialog: name => (name === 'backup.zip' ? path : null) })
  const reply = await inPage(({ desktopAPI }) =>
    desktopAPI.saveFile(new Uint8Array(3_000_000).fill(7), 'backup.zip'),
  )
  expect(reply).toEqual({ success: true })
  expect((await readFile(path)).equals(Buffer.alloc(3_000_000, 7))).toBe(true)
})

test('each save in an external program comes back once', async ({ onTestFinished }) => {
  const opened: string[] = []
  const agent = await startAgent()
  onTestFinished(() => agent.stop())
  const offered = {
    ...agent.credentials,
    id: 'one',
    statusURL: agent.url.replace(/^ws(.*)\/ws$/, 'http$1'),
    token: agent.transfers.offer(() => Buffer.from('old')),
  }
  await start({ openOutside: async target => void opened.push(target) })
  await inPage(async (page, download) => {
    page.heard = []
    const session = 'journey'
    const { desktopAPI, hostIpc } = page
    desktopAPI.onExternalEditChanged(async ({ sessionId, relativePath }) => {
      const file = await desktopAPI.readEditedFile(sessionId, relativePath)
      page.heard.push(await file.text())
      hostIpc.releaseFile(file)
      await desktopAPI.confirmEditSynced(sessionId, relativePath)
    })
    await desktopAPI.prepareExternalEdit(session, null)
    await desktopAPI.editAgentFile(download, session, 'server.cfg', { open: true })
  }, offered)
  const heard = () => inPage(page => page.heard)

  const [file] = opened as [string]
  expect(await readFile(file, 'utf8')).toBe('old')
  await writeFile(file, 'in place')
  await expect.poll(heard).toEqual(['in place'])
  await writeFile(`${file}.new`, 'by renaming')
  await rename(`${file}.new`, file)
  await expect.poll(heard).toEqual(['in place', 'by renaming'])

  await manager!.stop()
  await expect(readFile(file)).rejects.toThrow('ENOENT')
})

test('the other region gives the next catalogue, also after a restart', async () => {
  const gateway = await new OutsideServices().start()
  gateway.replies['GET /workshop/dayz.json'] = { body: [{ id: 1, name: 'From the gateway' }] }
  const addresses = {
    ...addressesAt(outside.url),
    originOf: (host: string) => (host === russia!.contentSource ? gateway.url : outside.url),
  }
  try {
    await start({ addresses })
    const names = () =>
      inPage(async ({ exfunctions }) => (await exfunctions.requestModList('dayz')).map(mod => mod.name))
    expect(await inPage(({ exfunctions }) => exfunctions.getContentSource())).toBe(world!.contentSource)
    expect(await names()).toEqual([])

    await inPage(async ({ exfunctions }) => {
      await exfunctions.setOperatingRegion('russia')
      await exfunctions.clearModDataCache('dayz')
    })
    expect(await names()).toEqual(['From the gateway'])

    await manager!.stop()
    const askedBefore = outside.requests.filter(({ path }) => path === '/workshop/dayz.json').length
    await start({ addresses })
    expect(await names()).toEqual(['From the gateway'])
    expect(outside.requests.filter(({ path }) => path === '/workshop/dayz.json')).toHaveLength(askedBefore)
  } finally {
    await gateway.stop()
  }
})

test('an operator signs in with the browser, stays signed in over a restart and signs out', async () => {
  const service = await new AccountService().start()
  const options = {
    addresses: {
      ...addressesAt(outside.url),
      account: {
        enabled: true,
        authorizeBase: service.url,
        apiBase: service.url,
        clientId: service.clientId,
      },
    },
    openOutside: async (url: string) => void (await fetch(url)), // as the operator's browser would
  }
  try {
    await start(options)
    await inPage(async page => {
      page.heard = []
      page.desktopAPI.onOAuthFlowStatus(({ status }) => page.heard.push(status))
      await page.desktopAPI.startOAuthFlow()
    })
    await expect.poll(() => inPage(page => page.heard)).toEqual(['waiting', 'success'])

    await manager!.stop()
    await start(options)
    const signedIn = () => inPage(({ desktopAPI }) => desktopAPI.oauthHasTokens())
    expect(await signedIn()).toBe(true)
    expect(await inPage(({ desktopAPI }) => desktopAPI.getOAuthUserInfo())).toEqual({
      account: service.account,
    })

    await inPage(({ desktopAPI }) => desktopAPI.oauthLogout())
    expect(await signedIn()).toBe(false)
    expect(service.isAnyoneSignedIn).toBe(false)
  } finally {
    await service.stop()
  }
})

test('the window shows in bounded time while no outside service answers', async () => {
  const silent: Server = createServer(() => {})
  await new Promise<void>(done => silent.listen(0, '127.0.0.1', done))
  try {
    const startedAt = Date.now()
    await start({ addresses: addressesAt(`http://127.0.0.1:${(silent.address() as AddressInfo).port}`) })
    expect(Date.now() - startedAt).toBeLessThan(30_000)
    const list = [{ name: 'a', url: 'ws://a/ws', username: 'op', password: 'secret' }]
    const saved = await inPage(async ({ desktopAPI }, list) => {
      await desktopAPI.connectionsPersist.write(list)
      return desktopAPI.connectionsPersist.read()
    }, list)
    expect(saved).toEqual(list)
  } finally {
    silent.close()
  }
})
