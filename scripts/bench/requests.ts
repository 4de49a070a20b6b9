import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import type { Browser } from 'playwright-core'
import { build } from 'vite'
import { WebSocketServer } from 'ws'
import { startGateway } from '../../src/gateway/gateway'

/** The speed of the manager's own way to an agent, as a part of what a bare socket reaches. */
export async function compareRequests(browser: Browser): Promise<number> {
  await build({
    logLevel: 'warn',
    base: './',
    build: { outDir: 'build/bench', rolldownOptions: { input: 'scripts/bench/index.html' } },
  })
  const gateway = await startGateway({ pageDir: 'build/bench', knownKeys: 'build/bench-agent-keys.json' })
  const page = await browser.newPage()
  // With a host the page goes to the agent directly.
  await page.addInitScript(() => {
    const connectionsPersist = { read: async () => [], write: async () => {} }
    Object.assign(globalThis, {
      desktopAPI: { connectionsPersist },
      exfunctions: { ipdata: async () => null },
    })
  })
  await page.goto(`${gateway.url}/scripts/bench/index.html`)

  const agent = await startEcho()
  const url = `ws://127.0.0.1:${(agent.address() as AddressInfo).port}/ws`
  const { own, bare } = await page.evaluate(url => measureRequests(url, 9, 5_000), url)
  agent.close()
  await page.close()
  await gateway.stop()
  return median(own) / median(bare)
}

/** Says "ok" to everything and costs next to nothing, so that the page is what limits the speed. */
async function startEcho() {
  const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', handleProtocols: () => 'SMP1.0' })
  echo.on('connection', socket =>
    socket.on('message', data => {
      const id = /"idempotence":("(?:[^"\\]|\\.)*")/.exec(String(data))?.[1]
      socket.send(`{"status":"ok","idempotence":${id},"server":{"id":"one","state":"server.running"}}`)
    }),
  )
  await once(echo, 'listening')
  return echo
}

function median(figures: number[]) {
  return figures.toSorted((one, other) => one - other)[Math.floor(figures.length / 2)]!
}
