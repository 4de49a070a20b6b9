import { chromium } from 'playwright-core'
import type { SimulatedAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { createUserData, noKeyring } from '../../simulator/userData'
import { startManager } from '../../src/main/start'
import { App, type OpenManager } from './app'
import { isHeadless } from './headless'
import { pageStorage, type StartState } from './startState'

/** The real host process in this very process, with a window of its own browser. */
export async function openOnDesktop(
  state: StartState,
  outside: OutsideServices,
  agent: SimulatedAgent,
): Promise<OpenManager> {
  const userData = await createUserData(state.agents, state.isSetUp)
  const manager = await startManager({
    userDataDir: userData.path,
    pageDir: 'build/page',
    headless: isHeadless,
    allowDebugging: true,
    extraArgs: ['--force-prefers-reduced-motion'], // no waiting for the loading screen
    secrets: noKeyring,
    globals: { outsideAddressOverrides: outside.pageAddresses() },
    addresses: outside.hostAddresses(),
    openOutside: async target => void (await fetch(target).catch(() => {})), // as the operator's browser would
  })
  const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
  const page = browser.contexts()[0]!.pages()[0]!
  const app = new App(page, () => agent.received('request_agent_health'))
  if (Object.keys(state.localStorage).length + Object.keys(state.settings).length > 0) {
    // The page's own storage can't be written before its first start.
    await page.evaluate(
      entries => {
        for (const [key, value] of entries) localStorage.setItem(key, value)
      },
      Object.entries(pageStorage(state)),
    )
    await page.reload()
  }
  return {
    app,
    async close() {
      await browser.close()
      await manager.stop()
      await userData.remove()
    },
  }
}
