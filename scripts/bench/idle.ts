import { startAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { openManager } from './manager'

const SECONDS = 20

/** How much of one core the browser takes, all its processes together, while nobody touches the manager. */
export async function measureIdle(agentCount: number, outside: OutsideServices) {
  const agents = await Promise.all(Array.from({ length: agentCount }, () => startAgent()))
  for (const agent of agents) agent.addServer({ state: 'server.running' })
  const { browser, page, close } = await openManager(agents, outside)
  const system = await browser.newBrowserCDPSession()
  const cpuSeconds = async () => {
    const { processInfo } = await system.send('SystemInfo.getProcessInfo')
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0)
  }

  await page.waitForTimeout(5_000) // what the start still does
  const before = await cpuSeconds()
  await page.waitForTimeout(SECONDS * 1000)
  const share = ((await cpuSeconds()) - before) / SECONDS
  await close()
  return share
}
