import type { Browser, Page } from 'playwright-core'
import { startAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { openManager } from './manager'
import { traceTasks } from './tasks'

/** A longer trace of a flood would overflow, and lose which thread is whose. */
const SECONDS = 5
const TURN_MS = 25
/** Until every server has pushed, and the page has drawn what is in sight. */
const SETTLE_MS = 8_000

/**
 * The screen that shows all servers of all agents, in the real manager: the longest task of its page in ms, and by how
 * many bytes its memory grows in that time.
 */
export async function measureEvents(
  {
    agentCount,
    serversEach,
    eventsPerSecond,
  }: Record<'agentCount' | 'serversEach' | 'eventsPerSecond', number>,
  outside: OutsideServices,
) {
  const agents = await Promise.all(Array.from({ length: agentCount }, () => startAgent()))
  const servers = Array.from({ length: serversEach }, () =>
    agents.map(agent => agent.addServer({ state: 'server.running' })),
  ).flat()
  const { browser, page, open, close } = await openManager(agents, outside)
  await open('/control-center')
  await Promise.all(agents.map(agent => agent.received('subscribe', serversEach, 60_000)))

  let next = 0
  const pushing = setInterval(() => {
    for (let count = 0; count < (eventsPerSecond * TURN_MS) / 1000; count++) {
      servers[next++ % servers.length]!.moveFigures()
    }
  }, TURN_MS)
  await page.waitForTimeout(SETTLE_MS)
  const before = await usedBytes(page)
  const longestMs = await longestTask(browser, page)
  const grownBytes = (await usedBytes(page)) - before
  clearInterval(pushing)

  await close()
  return { longestMs, grownBytes }
}

/** The longest task in ms while somebody scrolls through the cards of a dashboard, down and up again. */
export async function measureScrolling(
  path: string,
  { agentCount, serversEach }: Record<'agentCount' | 'serversEach', number>,
  outside: OutsideServices,
) {
  const agents = await Promise.all(Array.from({ length: agentCount }, () => startAgent()))
  for (const agent of agents)
    for (let count = 0; count < serversEach; count++) agent.addServer({ state: 'server.running' })
  const { browser, page, open, close } = await openManager(agents, outside)
  await open(path)
  await Promise.all(agents.map(agent => agent.received('subscribe', serversEach, 60_000)))
  await page.waitForTimeout(SETTLE_MS)

  const card = (await page.locator('article').first().boundingBox())!
  await page.mouse.move(card.x + card.width / 2, card.y + card.height / 2)
  let isMeasured = false
  async function scroll() {
    for (let turn = 0; !isMeasured; turn++) await page.mouse.wheel(0, turn % 100 < 50 ? 600 : -600)
  }
  const scrolling = scroll()
  const longestMs = await longestTask(browser, page)
  isMeasured = true
  await scrolling

  await close()
  return longestMs
}

async function usedBytes(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize
}

async function longestTask(browser: Browser, page: Page) {
  const tasks = await traceTasks(browser, page, () => page.waitForTimeout(SECONDS * 1000))
  return tasks.reduce((longest, ms) => Math.max(longest, ms), 0)
}
