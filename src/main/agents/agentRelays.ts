import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import {
  type ClientRequest,
  createServer,
  type IncomingMessage,
  type RequestOptions,
  type ServerResponse,
} from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { pipeline } from 'node:stream/promises'
import { relayUpgrade } from './socketRelay'
import { relayUpload } from './uploadRelay'

interface AgentRelaysOptions {
  /** Prepares a request to an agent that has shown a good certificate; resolves with nothing after any other. */
  request(origin: string, options?: RequestOptions): Promise<ClientRequest | undefined>
  /** Nobody but the page may use the relays. */
  pageOrigin: string
}

/** What an agent offers beside its sockets: the status document, the sign-in probe and the transfer of files. */
const AGENT_ROUTES = ['GET /', 'GET /ws', 'POST /download', 'POST /upload']

export const isForAgent = (request: string) => AGENT_ROUTES.includes(request)

type Relay = Awaited<ReturnType<typeof openRelay>>

/**
 * Relays carry the page's traffic to agents whose certificates the browser doesn't trust. Each connection is judged
 * before it carries anything, so whoever shows another certificate later gets nothing either.
 */
export function createAgentRelays(options: AgentRelaysOptions) {
  // One for each agent: the browser limits how much goes to one port at a time, and a slow agent would hold up others.
  const relays = new Map<string, Relay>()

  return {
    /** What stands in for the agent's origin; nothing when the browser has to judge the certificate itself. */
    async findWay(origin: string): Promise<string | undefined> {
      if (!origin.startsWith('https:')) return undefined
      const request = await options.request(origin)
      if (!request) return undefined
      request.destroy()
      const relay = relays.get(origin) ?? (await openRelay(origin, options))
      relays.set(origin, relay)
      return relay.address
    },

    close() {
      for (const relay of relays.values()) relay.close()
    },
  }
}

async function openRelay(origin: string, { request: requestAgent, pageOrigin }: AgentRelaysOptions) {
  const { host } = new URL(origin)
  const root = `/${randomBytes(32).toString('base64url')}`

  /** The path that the agent is asked for. Other programs and pages don't know the root. */
  function readPath({ url = '', headers }: IncomingMessage) {
    if (!url.startsWith(`${root}/`) || headers.origin !== pageOrigin) throw new Error('Only the page may ask')
    return url.slice(root.length)
  }

  async function prepare(options: RequestOptions) {
    const onward = await requestAgent(origin, options)
    if (!onward) throw new Error(`${host} can't be reached safely`)
    return onward
  }

  async function relayRequest(request: IncomingMessage, response: ServerResponse) {
    const path = readPath(request)
    const onward = await prepare({
      method: request.method,
      path,
      headers: replaceHeaders(request, { host, connection: 'close' }),
    })
    if (response.destroyed) return void onward.destroy()
    onward.on('error', () => {}) // once the answer has begun, its own end tells
    onward.on('upgrade', (_reply, connection) => {
      connection.destroy() // nobody asked for a socket
      response.destroy()
    })
    response.on('close', () => onward.destroy())
    relayUpload(request, onward)

    const [reply] = (await once(onward, 'response')) as [IncomingMessage]
    const changes: Record<string, string> = { connection: 'keep-alive' }
    const { location = '' } = reply.headers
    const target = URL.canParse(location, origin + path) ? new URL(location, origin + path) : undefined
    if (target?.origin === origin) changes.location = root + target.pathname + target.search
    response.writeHead(reply.statusCode!, reply.statusMessage, replaceHeaders(reply, changes))
    await pipeline(reply, response)
  }

  async function relaySocket(request: IncomingMessage, socket: Socket, head: Buffer) {
    const relay = relayUpgrade(socket, head)
    relay(await prepare({ path: readPath(request), headers: replaceHeaders(request, { host }) }))
  }

  const server = createServer({ requestTimeout: 0 }) // large uploads take longer than what is usual
  server.on('request', (request, response) => {
    relayRequest(request, response).catch(() => response.destroy())
  })
  server.on('upgrade', (request, socket: Socket, head) => {
    socket.on('error', () => {}) // its closing says enough
    relaySocket(request, socket, head).catch(() => socket.destroy())
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}${root}`,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** The headers as they came, some of them with another value. No cookies: all agents at one address share them. */
function replaceHeaders({ rawHeaders }: IncomingMessage, values: Record<string, string>): string[] {
  const nameAt = (place: number) => rawHeaders[place - (place % 2)]!.toLowerCase()
  return rawHeaders
    .map((text, place) => (place % 2 ? (values[nameAt(place)] ?? text) : text))
    .filter((_text, place) => !/^(set-)?cookie$/.test(nameAt(place)))
}
