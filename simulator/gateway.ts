/*
 * Runs a small web server on the loopback address that serves the built page and relays its
 * requests and WebSockets to agents. Every request first passes isOwnPage; then readTarget takes
 * the agent's address from the query, and relayRequest or relaySocket connects to it. An undefined
 * target is answered with 400 by the relays themselves. Upgrades arrive by an event of their own
 * and not through the request handler, so both paths make the check.
 */
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, request as httpRequest, type ServerResponse } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { type AddressInfo, connect, isIP } from 'node:net'
import { extname, join, normalize } from 'node:path'
import type { Duplex } from 'node:stream'
import { connect as connectTls } from 'node:tls'

export interface Gateway {
  url: string
  stop(): Promise<void>
}

const contentTypes: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
}

/** Serves the built page to a plain browser on this computer, and relays its traffic with agents. */
export async function startGateway(pageFolder: string, port = 0): Promise<Gateway> {
  // Holds upgraded sockets too. The server's close waits for open connections, so stop has to
  // destroy these first or it could hang.
  const sockets = new Set<Duplex>()
  const web = createServer((request, response) => {
    if (!isOwnPage(request)) return void response.writeHead(403).end()
    const address = new URL(request.url ?? '/', 'http://gateway')
    if (address.pathname === '/http') relayRequest(readTarget(address.searchParams, '/'), request, response)
    else void servePage(pageFolder, address.pathname, response)
  })
  web.on('connection', socket => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  web.on('upgrade', (request, socket, head) => {
    const address = new URL(request.url ?? '/', 'http://gateway')
    if (address.pathname === '/ws' && isOwnPage(request))
      relaySocket(readTarget(address.searchParams, '/ws'), request, socket, head)
    else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })

  await new Promise<void>((done, fail) => {
    // Rejects the start when, for example, the port is taken. Port 0 lets the system choose, which
    // is why the url is read from the server's address.
    web.once('error', fail)
    web.listen(port, '127.0.0.1', done)
  })
  return {
    url: `http://127.0.0.1:${(web.address() as AddressInfo).port}`,
    async stop() {
      for (const socket of sockets) socket.destroy()
      await new Promise(done => web.close(done))
    },
  }
}

/** Other sites that are open in the same browser must not reach the operator's network through here. */
function isOwnPage({ headers }: IncomingMessage) {
  // A foreign name that resolves to this computer still arrives as itself in Host and fails here.
  const isLocal = /^(127\.0\.0\.1|localhost):\d+$/.test(headers.host ?? '')
  return isLocal && (headers.origin === undefined || headers.origin === `http://${headers.host}`)
}

async function servePage(folder: string, path: string, response: ServerResponse) {
  try {
    // The path begins with a slash, so normalize drops leading parent steps: /..%2Fa.js becomes
    // /a.js.
    const name = path === '/' ? 'index.html' : normalize(decodeURIComponent(path))
    const content = await readFile(join(folder, name))
    response.setHeader('Content-Type', contentTypes[extname(name)] ?? 'application/octet-stream')
    response.end(content)
  } catch {
    response.writeHead(404).end()
  }
}

interface Target {
  host: string
  port: number
  isTls: boolean
  path: string
  /** The `Host` header. */
  name: string
}

/** Undefined unless each part is harmless in a request's head. */
function readTarget(query: URLSearchParams, usualPath: string): Target | undefined {
  const name = query.get('host') ?? ''
  // A missing port becomes 0 and a word NaN; the negated range check below turns both away.
  const port = Number(query.get('port'))
  const path = query.get('path') ?? usualPath
  if (!/^[\w.:[\]-]+$/.test(name) || !/^\/[!-~]*$/.test(path) || !(port > 0 && port < 65536)) return undefined
  // Addresses show IPv6 in brackets, sockets want it without. Not every system knows the names below "localhost".
  const host = /\.localhost$/i.test(name) ? '127.0.0.1' : name.replace(/^\[|\]$/g, '')
  // The name keeps its brackets and the port for the header, while host is what the socket
  // connects to.
  return { host, port, path, isTls: query.get('tls') === '1', name: `${name}:${port}` }
}

function relayRequest(target: Target | undefined, request: IncomingMessage, response: ServerResponse) {
  if (!target) return void response.writeHead(400).end()
  const { host, port, path, isTls, name } = target
  const { origin: _origin, referer: _referer, cookie: _cookie, ...headers } = request.headers
  const send = isTls ? httpsRequest : httpRequest
  const relayed = send(
    { host, port, path, method: request.method, headers: { ...headers, host: name } },
    answer => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      answer.pipe(response)
    },
  )
  // Once the head is sent the status can't change, so the page's connection is cut instead.
  relayed.on('error', () => (response.headersSent ? response.destroy() : response.writeHead(502).end()))
  response.on('close', () => relayed.destroy())
  request.pipe(relayed)
}

/** Repeats the upgrade towards the agent; from then on both ends speak to each other directly. */
function relaySocket(target: Target | undefined, request: IncomingMessage, page: Duplex, head: Buffer) {
  if (!target) return void page.end('HTTP/1.1 400 Bad Request\r\n\r\n')
  const { host, port, path, isTls, name } = target
  // TLS server names can't be IP addresses, so none is given for those.
  const agent = isTls
    ? connectTls({ host, port, servername: isIP(host) ? undefined : host })
    : connect({ host, port })
  // The Sec-WebSocket headers stay, so the agent's answer fits the key that the page sent.
  const { origin: _origin, cookie: _cookie, ...headers } = request.headers

  agent.once(isTls ? 'secureConnect' : 'connect', () => {
    const lines = Object.entries({ ...headers, host: name }).map(([key, value]) => `${key}: ${value}\r\n`)
    agent.write(`GET ${path} HTTP/1.1\r\n${lines.join('')}\r\n`)
    // Bytes that the page sent right behind its upgrade; they have to go out before the piped
    // ones.
    agent.write(head)
    page.pipe(agent).pipe(page)
  })
  // Either end takes the other down with it. The error handlers are also needed because an
  // unhandled error event would end the process.
  agent.on('error', () => page.destroy())
  agent.on('close', () => page.destroy())
  page.on('error', () => agent.destroy())
  page.on('close', () => agent.destroy())
}
