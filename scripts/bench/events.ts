import type { Browser, Page } from 'playwright-core'
import { startAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { openManager } from './manager'

const SECONDS = 10

/** The longest task of the real manager, in ms, on the screen that shows all servers of all agents. */
export async function measureEvents(agentCount: number, eventsPerSecond: number, outside: OutsideServices) {
  const agents = await Promise.all(Array.from({ length: agentCount }, () => startAgent()))
  for (const agent of agents) agent.addServer({ state: 'server.running' })
  const { browser, page, open, close } = await openManager(agents, outside)
  await open('/control-center')
  for (const { sessions, servers } of agents)
    for (const session of sessions) session.topics.add(servers[0]!.id)

  const intervalMs = (1000 * agentCount) / eventsPerSecond
  const pushing = setInterval(() => {
    for (const { servers } of agents) servers[0]!.moveFigures()
  }, intervalMs)
  const longestMs = await longestTask(browser, page)
  clearInterval(pushing)

  await close()
  return longestMs
}

/** Of the page's main thread, in processor time: what other programs take doesn't count. */
async function longestTask(browser: Browser, page: Page): Promise<number> {
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] })
  await page.waitForTimeout(SECONDS * 1000)
  const trace = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] }
  const isMain = (event: TraceEvent) => event.name === 'thread_name' && event.args?.name === 'CrRendererMain'
  const mainThreads = new Set(trace.traceEvents.filter(isMain).map(threadOf))
  const tasks = trace.traceEvents.filter(event => event.tdur && mainThreads.has(threadOf(event)))
  if (tasks.length === 0) throw new Error('The trace shows no task of the page')
  return tasks.reduce((longest, task) => Math.max(longest, task.tdur!), 0) / 1000
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Processor time in microseconds. */
  tdur?: number
  args?: { name?: string }
}

function threadOf({ pid, tid }: TraceEvent) {
  return `${pid}/${tid}`
}
