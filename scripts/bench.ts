// How fast the page is, in figures that a busy machine changes little: npm run bench
import { chromium } from 'playwright-core'
import { OutsideServices } from '../simulator/outside'
import { StartFailure } from '../src/main/shell/startFailure'
import { measureEvents, measureScrolling } from './bench/events'
import { measureIdle } from './bench/idle'
import { measureManyMods } from './bench/mods'
import { compareRequests } from './bench/requests'
import { measureStart } from './bench/start'
import { measureTransfers } from './bench/transfers'
import { ensureBrowser } from './browser'
import { buildWhatChanged } from './build'

const executablePath = ensureBrowser()
buildWhatChanged()
const args = process.getuid?.() === 0 ? ['--no-sandbox'] : []
const browser = await chromium.launch({ executablePath, args }).catch((cause: Error) => {
  throw new StartFailure(`${executablePath} can't be used: ${cause.message.split('\n')[0]}`)
})
const outside = await new OutsideServices().start()

const { paintMs, scriptBytes } = await measureStart(browser)
report('First paint', `${Math.round(paintMs)} ms`)
report('JavaScript for the first screen, gzipped', `${Math.round(scriptBytes / 1024)} KB`, 'below 250 KB')

const ratio = await compareRequests(browser)
report('Requests per second, against a bare socket', ratio.toFixed(2), 'at least 0.80')

const { ratio: transferRatio, grownMegabytes } = await measureTransfers(browser, outside)
report(
  "Saving 200 MB of an agent, against the browser's own download",
  transferRatio.toFixed(2),
  'at most 1.10',
)
report(
  "What the host's memory grows by while it saves 2 GB",
  `${Math.round(grownMegabytes)} MB`,
  'below 100 MB',
)
await browser.close()

const flood = { agentCount: 50, serversEach: 1, eventsPerSecond: 2_000 }
const { longestMs } = await measureEvents(flood, outside)
report('Longest task while 50 agents push 2,000 events a second', `${longestMs.toFixed(1)} ms`, 'below 50 ms')

const fleet = { agentCount: 60, serversEach: 20, eventsPerSecond: 300 }
const wall = await measureEvents(fleet, outside)
report(
  'Longest task with 1,200 servers in sight of the control center',
  `${wall.longestMs.toFixed(1)} ms`,
  'below 50 ms',
)
report('Memory that it gains in five seconds', `${(wall.grownBytes / 1024 ** 2).toFixed(1)} MB`, 'below 2 MB')

const dashboards = [
  ['the control center', '/control-center', { agentCount: 60, serversEach: 20 }],
  ["an agent's dashboard", '/agents/agent-0/dashboard', { agentCount: 1, serversEach: 1_200 }],
] as const
for (const [name, path, servers] of dashboards) {
  const longestMs = await measureScrolling(path, servers, outside)
  report(`Longest task while scrolling 1,200 cards of ${name}`, `${longestMs.toFixed(1)} ms`, 'below 50 ms')
}

const { tabMs, rawMs } = await measureManyMods(outside)
report('Work to show the tab of 400 mods', `${Math.round(tabMs)} ms`, 'below 1000 ms')
report('The same for the raw view of their configuration', `${Math.round(rawMs)} ms`, 'below 500 ms')

const idleShare = await measureIdle(3, outside)
report(
  'Processor while three agents are connected and nobody touches it',
  `${(idleShare * 100).toFixed(1)} % of a core`,
  'below 3 %',
)
process.exit()

function report(what: string, figure: string, aim?: string) {
  console.log(`${what}: ${figure}${aim ? ` (aim: ${aim})` : ''}`)
}
