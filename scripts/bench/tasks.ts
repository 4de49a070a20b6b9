import type { Browser, Page } from 'playwright-core'

/** How long each task of the page's main thread takes during `work`, in ms of its own processor time. */
export async function traceTasks(browser: Browser, page: Page, work: () => Promise<unknown>) {
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] })
  await work()
  const trace = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] }
  const isMain = (event: TraceEvent) => event.name === 'thread_name' && event.args?.name === 'CrRendererMain'
  const mainThreads = new Set(trace.traceEvents.filter(isMain).map(threadOf))
  const tasks = trace.traceEvents.filter(
    event => event.name === 'ThreadControllerImpl::RunTask' && event.tdur && mainThreads.has(threadOf(event)),
  )
  if (tasks.length === 0) throw new Error('The trace shows no task of the page')
  return tasks.map(task => task.tdur! / 1000)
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
