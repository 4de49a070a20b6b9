import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize } from 'node:path'
import type { Duplex } from 'node:stream'
import { readTarget, relayRequest, relaySocket } from './relay'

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
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
}

/** Serves the built page to a plain browser on this computer, and relays its traffic with agents. */
export async function startGateway(pageFolder: string, port = 0): Promise<Gateway> {
  const sockets = new Set<Duplex>()
  // Large uploads take longer than what is usual.
  const web = createServer({ requestTimeout: 0 }, (request, response) => {
    const address = new URL(request.url ?? '/', 'http://gateway')
    const isRelay = address.pathname === '/http'
    if (!isForThisComputer(request) || (isRelay && !isAskedByPage(request)))
      return void response.writeHead(403).end()
    if (isRelay) relayRequest(readTarget(address.searchParams, '/'), request, response)
    else void servePage(pageFolder, address.pathname, response)
  })
  web.on('connection', socket => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  web.on('upgrade', (request, socket, head) => {
    const address = new URL(request.url ?? '/', 'http://gateway')
    const { host, origin } = request.headers
    if (address.pathname === '/ws' && isForThisComputer(request) && origin === `http://${host}`)
      relaySocket(readTarget(address.searchParams, '/ws'), request, socket, head)
    else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })

  await new Promise<void>((done, fail) => {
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

/** A name that only leads here would make another site pass for the page. */
const isForThisComputer = ({ headers }: IncomingMessage) =>
  /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(headers.host ?? '')

/**
 * True for what the page's own code asks. Other sites that are open in the same browser must not reach the operator's
 * network through here, nor lead the browser to an answer. Every browser sends these headers, and no page can set them.
 */
const isAskedByPage = ({ headers }: IncomingMessage) =>
  headers['sec-fetch-site'] === 'same-origin' && headers['sec-fetch-dest'] === 'empty'

async function servePage(folder: string, path: string, response: ServerResponse) {
  try {
    const name = path === '/' ? 'index.html' : normalize(decodeURIComponent(path))
    const content = await readFile(join(folder, name))
    response.setHeader('Content-Type', contentTypes[extname(name)] ?? 'application/octet-stream')
    response.end(content)
  } catch {
    response.writeHead(404).end()
  }
}
