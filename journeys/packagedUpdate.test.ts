import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { version } from '../package.json'
import { archivePackage, makePackage } from '../scripts/packaging/makePackage'
import { OutsideServices } from '../simulator/outside'
import { publishRelease } from '../simulator/services/updateFeed'
import { createUserData } from '../simulator/userData'
import { findBrowsers } from '../src/main/shell/browser'
import { App } from './harness/app'

const NEXT_VERSION = '99.0.1'
/** The disk of a busy machine takes its time for a whole package. */
const INSTALL_MS = 120_000

let folder: string
let browser: Browser | undefined
let outside: OutsideServices
let userData: Awaited<ReturnType<typeof createUserData>>

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velmora-package-'))
  outside = await new OutsideServices().start()
  userData = await createUserData([
    { name: 'my-host', url: 'ws://127.0.0.1:9/ws', username: '', password: '' },
  ])
})
afterEach(async () => {
  const pages = browser?.contexts()[0]?.pages() ?? []
  await Promise.all(pages.map(page => page.close())) // with its last window the manager ends
  await outside.stop()
  await userData.remove()
  await rm(folder, { recursive: true })
})

/** The window of a manager that has just been started. */
async function openedWindow(): Promise<App> {
  const portFile = join(userData.path, 'browser', 'profile', 'DevToolsActivePort')
  const page = await vi.waitFor(
    async () => {
      const [port] = (await readFile(portFile, 'utf8')).split('\n')
      browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
      const [page] = browser.contexts()[0]!.pages()
      return page ?? Promise.reject(new Error('No window yet'))
    },
    { timeout: 30_000, interval: 200 },
  )
  return new App(page, async () => {})
}

test.runIf(process.platform === 'linux')(
  'a packaged manager updates itself',
  { timeout: 3 * INSTALL_MS },
  async () => {
    const installed = join(folder, 'Velmora Manager')
    makePackage('linux', installed, version, { node: process.execPath, nodeHere: process.execPath })

    // The newer version is the same program with another number.
    const host = join(installed, 'app', 'build', 'host', 'start.mjs')
    const script = await readFile(host, 'utf8')
    await writeFile(host, script.replaceAll(version, NEXT_VERSION))
    publishRelease(outside, NEXT_VERSION, archivePackage(installed, 'Velmora Manager', false))
    await writeFile(host, script)

    const { stdout, stderr } = spawn(join(installed, 'velmora-manager'), {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        PATH: '/usr/bin:/bin',
        HOME: folder,
        VELMORA_USER_DATA: userData.path,
        VELMORA_BROWSER: findBrowsers()[0],
        VELMORA_STAND_IN: outside.url,
        DBUS_SESSION_BUS_ADDRESS: 'unix:path=/dev/null', // leaves the keyring of whoever runs this alone
      },
    })
    for (const log of [stdout, stderr]) log.destroy() // as when the terminal is closed
    const before = await openedWindow()
    const restarted = new Promise(done => browser!.once('disconnected', done))
    await before.sees(`Manager update ${NEXT_VERSION} is available!`)
    await before.press('Install Update')
    await before.page.getByText('Restart to Update').waitFor({ timeout: INSTALL_MS })
    await before.press('Restart to Update')
    await restarted

    const after = await openedWindow()
    await after.sees('my-host')
    const info = await after.page.evaluate(() => globalThis.desktopAPI!.info())
    expect(info).toMatchObject({ version: NEXT_VERSION, isPackaged: true })
  },
)
