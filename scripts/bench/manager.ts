/*
 * Writes user data that lists the given agents, starts the manager on it and takes hold of its
 * page over the debugging port. The caller drives that page and has to call `close`, which takes
 * everything down again.
 */
import { chromium } from 'playwright-core'
import type { SimulatedAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { memoryKeyring } from '../../simulator/services/keyring'
import { createUserData } from '../../simulator/userData'
import { startManager } from '../../src/main/start'

/** The real manager without a window, once it is connected to all these agents. `close` ends the agents too. */
export async function openManager(agents: SimulatedAgent[], outside: OutsideServices) {
  const userData = await createUserData(
    agents.map((agent, hierarchy) => ({
      name: `agent-${hierarchy}`,
      displayName: `Agent ${hierarchy}`,
      url: agent.url,
      ...agent.credentials,
      hierarchy,
      autoConnect: true,
    })),
  )
  const manager = await startManager({
    userDataDir: userData.path,
    pageDir: 'build/page',
    headless: true,
    allowDebugging: true,
    secrets: memoryKeyring(),
    addresses: outside.hostAddresses(),
    globals: { outsideAddressOverrides: outside.pageAddresses() },
  })
  const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
  const page = browser.contexts()[0]!.pages()[0]!
  // Only the hash changes, so the page is not loaded anew and keeps its connections.
  const open = (path: string) => page.evaluate(path => (location.hash = path), `#${path}`)
  await open('/')
  // The agents themselves report the request, so nothing is measured while connections are still
  // being made.
  await Promise.all(agents.map(agent => agent.received('request_agent_health', 1, 60_000)))

  async function close() {
    await browser.close()
    await manager.stop()
    // The folder goes only after the manager that works in it has stopped.
    await userData.remove()
    await Promise.all(agents.map(agent => agent.stop()))
  }
  return { browser, page, open, close }
}
