/** The page's half of the benchmark: the real client, without any screen. */
import { createPinia, setActivePinia } from 'pinia'
import { openAgentConnection, waitUntilReady } from '../src/core/connections/openConnection'
import { sendRequest } from '../src/core/connections/requests'
import { wsBus } from '../src/core/connections/wsBus'

export interface AgentAccess {
  url: string
  username: string
  password: string
}

const IN_FLIGHT = 32

setActivePinia(createPinia())
let saved: unknown[] = []
Object.assign(globalThis, {
  desktopAPI: {
    connectionsPersist: { read: async () => saved, write: async (list: unknown[]) => void (saved = list) },
  },
  exfunctions: { ipdata: async () => null },
})

/** How many questions per second get their answers. */
async function measure(count: number, ask: () => Promise<unknown>) {
  let left = count
  const start = performance.now()
  const asker = async () => {
    while (left-- > 0) await ask()
  }
  await Promise.all(Array.from({ length: IN_FLIGHT }, asker))
  return (count / (performance.now() - start)) * 1_000
}

/** The least that a client can do: it writes and reads JSON and takes the answers in the order in which they come. */
async function openBareSocket({ url, username, password }: AgentAccess) {
  const socket = new WebSocket(url, ['SMP1.0', username, password])
  await new Promise(done => (socket.onopen = done))
  const waiting: ((reply: unknown) => void)[] = []
  socket.onmessage = ({ data }) => waiting.shift()!(JSON.parse(data))
  const ask = () =>
    new Promise(done => {
      waiting.push(done)
      socket.send(JSON.stringify({ action: 'whoami', idempotence: 'x'.repeat(21) }))
    })
  return { socket, ask }
}

const bench = {
  async connect(label: string, { url, username, password }: AgentAccess) {
    await openAgentConnection(wsBus, label, url, username, password)
    await waitUntilReady(label)
  },

  /** Both clients take turns, so that whatever else the machine does hits both. */
  async requests(label: string, agent: AgentAccess, rounds: number, count: number) {
    const bare = await openBareSocket(agent)
    const askAgent = () => sendRequest(label, { action: 'whoami' })
    const results: { bare: number; client: number }[] = []
    for (let round = 0; round < rounds; round++) {
      results.push({ bare: await measure(count, bare.ask), client: await measure(count, askAgent) })
    }
    bare.socket.close()
    return results
  },

  /** How long the page was ever busy without a break while events came in. */
  async events(durationMs: number) {
    let events = 0
    let longestTaskMs = 0
    wsBus.on('data', () => events++)
    const observer = new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longestTaskMs = Math.max(longestTaskMs, duration)
    })
    observer.observe({ entryTypes: ['longtask'] })
    await new Promise(done => setTimeout(done, durationMs))
    return { perSecond: (events / durationMs) * 1_000, longestTaskMs }
  },
}

export type Bench = typeof bench
Object.assign(globalThis, { bench })
