import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import type { CertificateJudgement } from '@/bridge/channels'
import { readAgentAuthority } from '../main/agents/agentAuthority'
import { createAgentCertificates, type AgentAuthority } from '../main/agents/agentCertificates'
import { maxHeaderSize } from '../main/headerSize'
import { hostAddresses } from '../main/outside/addresses'
import { recogniseOutsideServices } from '../main/outside/outsideServices'
import { readPageFile } from '../main/shell/pageFile'
import { createRelay, readTarget } from './relay'

interface GatewayOptions {
  /** The built page. */
  pageDir: string
  port?: number
  agentAuthority?: AgentAuthority
  /** The file of the keys by which agents are known. The page names those that its operator has accepted since. */
  knownKeys: string
}

export interface Gateway {
  url: string
  stop(): Promise<void>
}

/** Serves the built page to a plain browser on this computer, and relays its traffic with agents. */
export async function startGateway({
  pageDir,
  port = 0,
  knownKeys,
  ...options
}: GatewayOptions): Promise<Gateway> {
  const certificates = createAgentCertificates({
    path: knownKeys,
    authority: options.agentAuthority ?? readAgentAuthority({}),
    isOutsideService: recogniseOutsideServices(hostAddresses(false)),
  })
  const relay = createRelay(certificates.requestSafely)
  const sockets = new Set<Socket>()

  // Large uploads take longer than what is usual.
  const web = createServer({ requestTimeout: 0, maxHeaderSize }, async (request, response) => {
    try {
      await answer(request, response)
    } catch {
      // Whatever was asked, the gateway goes on.
      if (response.headersSent) response.destroy()
      else response.writeHead(400).end()
    }
  })

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = readAddress(request)
    const isForPage = pathname === '/http' || pathname === '/certificate'
    if (!isForThisComputer(request) || (isForPage && !isAskedByPage(request)))
      return void response.writeHead(403).end()
    if (pathname === '/http') return relay.request(readTarget(searchParams), request, response)
    if (pathname === '/certificate') return answerAboutCertificate(searchParams, response)

    // Another page could lay its own buttons over this one.
    response.setHeader('Content-Security-Policy', "frame-ancestors 'none'")
    const file = await readPageFile(pageDir, pathname)
    if (file) response.setHeader('Content-Type', file.type).end(file.content)
    else response.writeHead(404).end()
  }

  /** Why an agent's certificate is refused. */
  async function answerAboutCertificate(query: URLSearchParams, response: ServerResponse) {
    const { origin, acceptedKey } = readTarget(query)
    const judgement: CertificateJudgement = {
      isDistrusted: await certificates.isDistrusted(origin, acceptedKey),
      renewedKey: await certificates.findRenewedKey(origin, acceptedKey),
    }
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify(judgement))
  }

  web.on('connection', socket => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  web.on('upgrade', async (request, socket: Socket, head) => {
    socket.on('error', () => {}) // its closing says enough
    try {
      const { pathname, searchParams } = readAddress(request)
      const { host, origin } = request.headers
      if (pathname === '/ws' && isForThisComputer(request) && origin === `http://${host}`)
        await relay.socket(readTarget(searchParams), request, socket, head)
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
