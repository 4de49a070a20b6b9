import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { startGateway } from '../../src/gateway/gateway'
import { findBrowsers } from '../../src/main/shell/browser'
import type { SimulatedAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { App, type OpenManager } from './app'
import { isHeadless } from './headless'
import { pageStorage, type StartState } from './startState'

/** One browser for all tests that need it, started for the first of them. */
export function shareBrowser() {
  let browser: Promise<Browser> | undefined
  const args = ['--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup'] // costly, and never used here
  if (process.getuid?.() === 0) args.push('--no-sandbox')
  return {
    getBrowser: () =>
      (browser ??= chromium.launch({ executablePath: findBrowsers()[0], headless: isHeadless, args })),
    close: async () => (await browser)?.close(),
  }
}

/** The built page in a plain browser; agents are reached through the gateway. */
export async function openInBrowser(
  browser: Browser,
  state: StartState,
  outside: OutsideServices,
  agent: SimulatedAgent,
): Promise<OpenManager> {
  const knownKeys = join(tmpdir(), `velmora-gateway-${randomUUID()}.json`)
  const gateway = await startGateway({ pageDir: 'build/page', knownKeys })
  const storage = { ...pageStorage(state), websocketConnections: JSON.stringify(state.agents) }
  const localStorage = Object.entries(storage).map(([name, value]) => ({ name, value }))
  const context = await browser.newContext({
    viewport: { width: 1920, height: 1000 },
    reducedMotion: 'reduce', // no waiting for the loading screen
    storageState: { cookies: [], origins: [{ origin: gateway.url, localStorage }] },
  })
  await context.addInitScript(
    addresses => void (globalThis.outsideAddressOverrides = addresses),
    outside.pageAddresses(),
  )
  const page = await context.newPage()
  const app = new App(page, () => agent.visited('GET /'))
  await page.goto(gateway.url, { waitUntil: 'commit' })
  return {
    app,
    async close() {
      await context.close()
      await gateway.stop()
      await rm(knownKeys, { force: true })
    },
  }
}
