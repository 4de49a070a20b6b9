import { chromium, type Page } from 'playwright-core'
import type { SimulatedAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { createUserData } from '../../simulator/userData'
import type { Secrets } from '../../src/main/shell/shell'
import { startManager } from '../../src/main/start'
import { App, type OpenManager } from './app'
import { isHeadless } from './headless'
import { pageStorage, type StartState } from './startState'

/** One host process and its browser for the tests of a file; each test finds a freshly loaded page. */
export function shareDesktop(usualOutside: OutsideServices, secrets: Secrets) {
  let shared: Promise<Desktop> | undefined

  return {
    async open(state: StartState, outside: OutsideServices, agent: SimulatedAgent): Promise<OpenManager> {
      // The host remembers what it learned from outside services and which region it works in.
      const isUsual = outside === usualOutside && state.isSetUp
      if (isUsual && (await shared)?.hasEnded) shared = undefined
      const desktop = await (isUsual
        ? (shared ??= startDesktop(outside, secrets))
        : startDesktop(outside, secrets, state.isSetUp))
      const { app, close } = await desktop.open(state, agent)
      return {
        app,
        async close() {
          await close()
          if (!isUsual) await desktop.stop()
        },
      }
    },
    close: async () => void (await (await shared)?.stop()),
  }
}

type Desktop = Awaited<ReturnType<typeof startDesktop>>

/** The real host process in this very process, with a window of its own browser. */
async function startDesktop(outside: OutsideServices, secrets: Secrets, isSetUp = true) {
  const userData = await createUserData([], isSetUp)
  const opened: string[] = []
  const manager = await startManager({
    userDataDir: userData.path,
    pageDir: 'build/page',
    headless: isHeadless,
    allowDebugging: true,
    secrets,
    globals: { outsideAddressOverrides: outside.pageAddresses() },
    addresses: outside.hostAddresses(),
    async openOutside(target) {
      opened.push(target)
      await fetch(target).catch(() => {}) // as the operator's browser would
    },
  })

  const desktop = {
    /** A test can close the last window. */
    hasEnded: false,

    async open(state: StartState, agent: SimulatedAgent): Promise<OpenManager> {
      const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
      const page = browser.contexts()[0]!.pages()[0]!
      const address = page.url().replace(/#.*/, '')
      await page.emulateMedia({ reducedMotion: 'reduce' }) // no waiting for the loading screen
      await leaveManager(page)
      await userData.reset(state.agents, state.isSetUp)
      opened.length = 0
      await page.evaluate(
        entries => {
          localStorage.clear()
          sessionStorage.clear()
          for (const [key, value] of entries) localStorage.setItem(key, value)
        },
        Object.entries(pageStorage(state)),
      )

      const app = new App(page, () => agent.received('request_agent_health'), opened)
      await page.goto(address, { waitUntil: 'commit' })
      return {
        app,
        async close() {
          for (const other of browser.contexts()[0]!.pages()) if (other !== page) await other.close()
          await browser.close()
        },
      }
    },

    async stop() {
      await manager.stop()
      await userData.remove()
    },
  }
  void manager.ended.then(() => (desktop.hasEnded = true))
  return desktop
}

/** Shows a picture in place of the page, which so ends with all that it might still write. */
async function leaveManager(page: Page) {
  await page.goto(new URL('/logo.svg', page.url()).href)
}
