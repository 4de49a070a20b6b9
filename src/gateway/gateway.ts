import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { readPageFile } from '../main/shell/pageFile'
import { readTarget, relayRequest, relaySocket } from './relay'

export interface Gateway {
  url: string
  stop(): Promise<void>
}

/** Serves the built page to a plain browser on this computer, and relays its traffic with agents. */
export async function startGateway(pageFolder: string, port = 0): Promise<Gateway> {
  const sockets = new Set<Duplex>()
  // Large uploads take longer than what is usual.
  const web = createServer({ requestTimeout: 0 }, async (request, response) => {
    try {
      await answer(request, response)
    } catch {
      // Whatever was asked, the gateway goes on.
      if (response.headersSent) response.destroy()
      else response.writeHead(400).end()
    }
  })

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const address = readAddress(request)
    const isRelay = address.pathname === '/http'
    if (!isForThisComputer(request) || (isRelay && !isAskedByPage(request)))
      return void response.writeHead(403).end()
    if (isRelay) return relayRequest(readTarget(address.searchParams, '/'), request, response)
    const file = await readPageFile(pageFolder, address.pathname)
    if (file) response.setHeader('Content-Type', file.type).end(file.content)
    else response.writeHead(404).end()
  }

  web.on('connection', socket => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  web.on('upgrade', (request, socket, head) => {
    socket.on('error', () => {}) // its closing says enough
    try {
      const address = readAddress(request)
      const { host, origin } = request.headers
      if (address.pathname === '/ws' && isForThisComputer(request) && origin === `http://${host}`)
        relaySocket(readTarget(address.searchParams, '/ws'), request, socket, head)
      else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    } catch {
      socket.end('HTTP/1.1 400 Bad Request\r\n\r\n')
    }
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

/** Throws for what is no address. */
const readAddress = ({ url = '/' }: IncomingMessage) => new URL(url, 'http://gateway')

/** A name that only leads here would make another site pass for the page. */
const isForThisComputer = ({ headers }: IncomingMessage) =>
  /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(headers.host ?? '')

/**
 * True for what the page's own code asks. Other sites that are open in the same browser must not reach the operator's
 * network through here, nor lead the browser to an answer. Every browser sends these headers, and no page can set them.
 */
const isAskedByPage = ({ headers }: IncomingMessage) =>
  headers['sec-fetch-site'] === 'same-origin' && headers['sec-fetch-dest'] === 'empty'
