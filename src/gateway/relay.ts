import { type IncomingMessage, request as httpRequest, type ServerResponse } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { connect, isIP } from 'node:net'
import { type Duplex, pipeline } from 'node:stream'
import { connect as connectTls } from 'node:tls'

/** What an agent offers beside its socket: the status document, the sign-in probe and the transfer of files. */
const AGENT_ROUTES = ['GET /', 'GET /ws', 'POST /download', 'POST /upload']

/** Kinds of content that no browser runs. Everything else goes on as plain bytes. */
const HARMLESS_CONTENT = /^(application\/json|application\/octet-stream|multipart\/form-data|text\/plain)\b/i
const PASSED_HEADERS = ['content-length', 'content-encoding', 'retry-after']

/** How long an agent may take to let a socket open. */
const UPGRADE_TIMEOUT_MS = 15_000

interface Target {
  host: string
  port: number
  isTls: boolean
  path: string
  /** The `Host` header. */
  name: string
}

const isPort = (port: number) => Number.isInteger(port) && port > 0 && port < 65536

/** Undefined unless each part is harmless in a request's head. */
export function readTarget(query: URLSearchParams, usualPath: string): Target | undefined {
  const name = query.get('host') ?? ''
  const port = Number(query.get('port'))
  const path = query.get('path') ?? usualPath
  if (!/^[\w.:[\]-]+$/.test(name) || !/^\/[!-~]*$/.test(path) || !isPort(port)) return undefined
  // Addresses show IPv6 in brackets, sockets want it without. Not every system knows the names below "localhost".
  const host = /\.localhost$/i.test(name) ? '127.0.0.1' : name.replace(/^\[|\]$/g, '')
  return { host, port, path, isTls: query.get('tls') === '1', name: `${name}:${port}` }
}

export function relayRequest(target: Target | undefined, request: IncomingMessage, response: ServerResponse) {
  if (!target) return void response.writeHead(400).end()
  const { host, port, path, isTls, name } = target
  if (!AGENT_ROUTES.includes(`${request.method} ${path}`)) return void response.writeHead(403).end()

  const { origin: _origin, referer: _referer, cookie: _cookie, ...headers } = request.headers
  const send = isTls ? httpsRequest : httpRequest
  const relayed = send({ host, port, path, method: request.method, headers: { ...headers, host: name } })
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
  relayed.on('error', () => {}) // it closes then
  // Nothing else tells that somebody answered with a switch to another protocol.
  relayed.on('close', () => response.headersSent || response.writeHead(502).end())
  // An agent that refuses an upload may not read it to its end, and the browser reads no answer before.
  relayed.on('close', () => request.unpipe(relayed).resume())
  response.on('close', () => relayed.destroy())
  request.pipe(relayed)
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

/** Repeats the upgrade towards the agent; from then on both ends speak to each other directly. */
export function relaySocket(
  target: Target | undefined,
  request: IncomingMessage,
  page: Duplex,
  head: Buffer,
) {
  if (target?.path !== '/ws') return void page.end('HTTP/1.1 400 Bad Request\r\n\r\n')
  const { host, port, path, isTls, name } = target
  const agent = isTls
    ? connectTls({ host, port, servername: isIP(host) ? undefined : host })
    : connect({ host, port })
  const { origin: _origin, cookie: _cookie, ...headers } = request.headers

  agent.setTimeout(UPGRADE_TIMEOUT_MS, () => agent.destroy())
  agent.once('data', () => agent.setTimeout(0))
  agent.once(isTls ? 'secureConnect' : 'connect', () => {
    const lines = Object.entries({ ...headers, host: name }).map(([key, value]) => `${key}: ${value}\r\n`)
    agent.write(`GET ${path} HTTP/1.1\r\n${lines.join('')}\r\n`)
    agent.write(head)
    page.pipe(agent).pipe(page)
  })
  agent.on('error', () => page.destroy())
  agent.on('close', () => page.destroy())
  page.on('error', () => agent.destroy())
  page.on('close', () => agent.destroy())
}
