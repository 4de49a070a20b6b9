// Runs in the browser: the manager's own way to an agent, and the same over a bare socket.
import { openAgentConnection, waitUntilReady } from '@/core/connections/openConnection'
import { sendRequest } from '@/core/connections/requests'
import { wsBus } from '@/core/connections/wsBus'

type Ask = () => Promise<unknown>

const IN_FLIGHT = 50

declare global {
  var measureRequests: (
    url: string,
    rounds: number,
    perRound: number,
  ) => Promise<{ own: number[]; bare: number[] }>
}

/** Requests per second, round after round, the two ways by turns so that a busy machine slows both. */
globalThis.measureRequests = async (url, rounds, perRound) => {
  await openAgentConnection(wsBus, 'bench', url, 'bench', 'bench-password')
  await waitUntilReady('bench')
  const askOwn: Ask = () => sendRequest('bench', { action: 'server', parameters: { server: 'one' } })
  const askBare = await openBareSocket(url)

  await measure(askOwn, perRound) // lets the compiler warm up
  await measure(askBare, perRound)
  const own: number[] = []
  const bare: number[] = []
  for (let round = 0; round < rounds; round++) {
    own.push(await measure(askOwn, perRound))
    bare.push(await measure(askBare, perRound))
  }
  return { own, bare }
}

async function measure(ask: Ask, count: number): Promise<number> {
  const start = performance.now()
  let left = count
  const askInTurn = async () => {
    while (left-- > 0) await ask()
  }
  await Promise.all(Array.from({ length: IN_FLIGHT }, askInTurn))
  return count / ((performance.now() - start) / 1000)
}

/** The least that any client has to do: JSON both ways, and answers matched by their id. */
async function openBareSocket(url: string): Promise<Ask> {
  const socket = new WebSocket(url, ['SMP1.0', 'bench', 'bench-password'])
  await new Promise(done => (socket.onopen = done))
  const waiting = new Map<string, (reply: unknown) => void>()
  socket.onmessage = event => {
    const reply = JSON.parse(event.data)
    waiting.get(reply.idempotence)?.(reply)
    waiting.delete(reply.idempotence)
  }
  let last = 0
  return () =>
    new Promise(done => {
      const idempotence = `bare-request-${++last}`
      waiting.set(idempotence, done)
      socket.send(JSON.stringify({ action: 'server', parameters: { server: 'one' }, idempotence }))
    })
}
