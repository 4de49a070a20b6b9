// How fast the page speaks to agents: npm run bench
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { build, type Rollup } from 'vite'
import { startAgent } from '../simulator/agent/agent'
import { findBrowsers } from '../src/main/shell/browser'
import type { Bench } from './benchPage'

const AGENTS = 50
const EVENTS_PER_SECOND = 2_000

declare const bench: Bench

const source = (path: string) => fileURLToPath(new URL(path, import.meta.url))

const built = (await build({
  configFile: false,
  logLevel: 'error',
  resolve: { alias: { '@': source('../src') } },
  define: { 'process.env.NODE_ENV': '"production"' },
  build: { write: false, lib: { entry: source('benchPage.ts'), formats: ['iife'], name: 'benchPage' } },
})) as Rollup.RollupOutput[]
const web = createServer((_, response) => response.end('<!doctype html><title>Benchmark</title>'))
await new Promise<void>(done => web.listen(0, '127.0.0.1', done))

const browser = await chromium.launch({ executablePath: findBrowsers()[0], args: ['--no-sandbox'] })
const page = await browser.newPage()
page.on('pageerror', error => console.error(error))
await page.goto(`http://127.0.0.1:${(web.address() as AddressInfo).port}/`)
await page.addScriptTag({ content: built[0]!.output[0].code })

const agents = await Promise.all(Array.from({ length: AGENTS }, () => startAgent()))
const access = agents.map(({ url, credentials }) => ({ url, ...credentials }))
await page.evaluate(async access => {
  for (const [index, agent] of access.entries()) await bench.connect(`Agent ${index}`, agent)
}, access)

const rounds = await page.evaluate(agent => bench.requests('Agent 0', agent, 9, 10_000), access[0]!)
const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!
const bare = middle(rounds.map(round => round.bare))
const client = middle(rounds.map(round => round.client))
const share = middle(rounds.map(round => round.client / round.bare))
console.log(`Requests per second: ${Math.round(client)}; a bare WebSocket: ${Math.round(bare)}`)
console.log(`Share of the bare WebSocket: ${share.toFixed(2)} (aim: at least 0.80)`)

const data = { cpu_usage: 12.3, memory_usage: 45.6, io: { disk: { r: 123_456_789, w: 98_765 } } }
const message = { action: 'subscription_event', parameters: { topic: 'dayz', event: 'server.metrics', data } }
const pushing = agents.map(agent =>
  setInterval(() => agent.push(message), (AGENTS / EVENTS_PER_SECOND) * 1_000),
)
const { perSecond, longestTaskMs } = await page.evaluate(() => bench.events(5_000))
for (const timer of pushing) clearInterval(timer)
const longest = longestTaskMs ? `${Math.round(longestTaskMs)} ms` : 'below 50 ms'
console.log(`Longest task at ${Math.round(perSecond)} events per second: ${longest} (aim: below 50 ms)`)

await browser.close()
await Promise.all(agents.map(agent => agent.stop()))
web.close()
