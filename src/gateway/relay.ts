import {
  type ClientRequest,
  type IncomingMessage,
  request as prepareRequest,
  type RequestOptions,
  type ServerResponse,
} from 'node:http'
import { connect, type Socket } from 'node:net'
import { pipeline } from 'node:stream'
import { isForAgent } from '../main/agents/agentRelays'
import { relayUpgrade } from '../main/agents/socketRelay'
import { relayUpload } from '../main/agents/uploadRelay'

/** Kinds of content that no browser runs. Everything else goes on as plain bytes. */
const HARMLESS_CONTENT = /^(application\/json|application\/octet-stream|multipart\/form-data|text\/plain)\b/i
const PASSED_HEADERS = ['content-length', 'content-encoding', 'retry-after']

interface Target {
  isTls: boolean
  host: string
  port: number
  /** Of its secure side. */
  origin: string
  path: string
  /** The `Host` header. */
  name: string
  /** The renewed key by which the operator wants to know the agent. */
  acceptedKey?: string
}

/** Throws unless each part is harmless in a request's head. */
export function readTarget(query: URLSearchParams): Target {
  const name = query.get('host') ?? ''
  const port = Number(query.get('port'))
  const path = query.get('path') ?? '/'
  const isPort = Number.isInteger(port) && port > 0 && port < 65536
  if (!/^[\w.:[\]-]+$/.test(name) || !/^\/[!-~]*$/.test(path) || !isPort) throw new Error('No agent is there')
  // Not every system knows the names below "localhost".
  const known = /\.localhost$/i.test(name) ? '127.0.0.1' : name
  return {
    isTls: query.get('tls') === '1',
    host: known.replace(/^\[|\]$/g, ''), // sockets want IPv6 without the brackets of addresses
    port,
    origin: new URL(`https://${known}:${port}`).origin,
    path,
    name: `${name}:${port}`,
    acceptedKey: query.get('key') ?? undefined,
  }
}

/** Prepares a request to an agent that encrypts, or rejects. */
type RequestSafely = (origin: string, options: RequestOptions, acceptedKey?: string) => Promise<ClientRequest>

/** Carries the page's traffic to agents. */
export function createRelay(requestSafely: RequestSafely) {
  /**
   * Has the agent asked the same, without what would tell it of the page. Where nothing is encrypted, `ask` gets its
   * request at once: that can fail before a promise would hand it over.
   */
  async function repeat(
    { isTls, host, port, origin, path, name, acceptedKey }: Target,
    request: IncomingMessage,
    more: Record<string, string>,
    ask: (relayed: ClientRequest) => void,
  ) {
    const { origin: _origin, referer: _referer, cookie: _cookie, ...headers } = request.headers
    // After `Expect`, no header can follow.
    const options = { method: request.method, path, headers: { ...headers, host: name, ...more } }
    ask(
      isTls
        ? await requestSafely(origin, options, acceptedKey)
        : prepareRequest({ ...options, createConnection: () => connect({ host, port }) }),
    )
  }

  async function relayRequest(target: Target, request: IncomingMessage, response: ServerResponse) {
    if (!isForAgent(`${request.method} ${target.path}`)) return void response.writeHead(403).end()
    try {
      await repeat(target, request, { connection: 'close' }, relayed => exchange(relayed, request, response))
    } catch {
      response.writeHead(502).end()
    }
  }

  async function relaySocket(target: Target, request: IncomingMessage, page: Socket, head: Buffer) {
    try {
      await repeat({ ...target, path: '/ws' }, request, {}, relayUpgrade(page, head))
    } catch {
      page.destroySoon()
    }
  }

  return { request: relayRequest, socket: relaySocket }
}

function exchange(relayed: ClientRequest, request: IncomingMessage, response: ServerResponse) {
  if (response.destroyed) return void relayed.destroy()
  relayed.on('response', answer => {
    try {
      const { statusCode = 0 } = answer
      if (statusCode < 200) throw new Error(`Nobody ends a request with ${statusCode}`)
      response.writeHead(statusCode, harmlessHeaders(answer))
      pipeline(answer, response, () => {}) // the page sees an end that comes too early
    } catch {
      relayed.destroy()
    }
  })
  function end() {
    if (!response.headersSent) response.writeHead(502).end()
  }
  // Each can come alone: the first without a connection, the second after a switch to another protocol.
  relayed.on('error', end)
  relayed.on('close', end)
  response.on('close', () => relayed.destroy())
  relayUpload(request, relayed)
}

/** Whoever answers at the address may be no agent at all: nothing of it may run in the page's name. */
function harmlessHeaders({ headers }: IncomingMessage) {
  const type = headers['content-type'] ?? ''
  const passed = PASSED_HEADERS.filter(name => headers[name] !== undefined)
  return {
    ...Object.fromEntries(passed.map(name => [name, headers[name]])),
    'content-type': HARMLESS_CONTENT.test(type) ? type : 'application/octet-stream',
    'content-disposition': 'attachment',
    'content-security-policy': "sandbox; default-src 'none'",
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  }
}
