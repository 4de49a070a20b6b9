import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import type { Addresses } from '../src/main/outside/addresses'
import { pathOf } from './agent/http'
import type { AccountService } from './services/accountService'

interface OutsideRequest {
  method: string
  path: string
  headers: Record<string, string | string[] | undefined>
  body: string
}

interface Reply {
  status?: number
  /** Sent as it is when it is a text or bytes, else as JSON. */
  body?: unknown
}

const usualReplies = (): Record<string, Reply> => ({
  'GET /': { body: { country: 'DE' } },
  'GET /v1/manager/status': { body: { status_messages: [] } },
  'GET /v1/fluxcart/cdn/status': {
    body: {
      cdn_status: {
        healthy: 2,
        total: 2,
        unhealthy: 0,
        countries: [{ country_code: 'DE', healthy: 2, total: 2, unhealthy: 0, average_load: 21 }],
      },
    },
  },
  'POST /feedback/submissions': { status: 201, body: {} },
  'GET /changelog.rss': { body: '<rss version="2.0"><channel></channel></rss>' },
  'GET /maps/countries.geojson': { body: { type: 'FeatureCollection', features: [] } },
})

/** One address in place of every service that the manager contacts besides its agents. */
export class OutsideServices {
  readonly requests: OutsideRequest[] = []
  /** By method and path; a test replaces what it wants to see different. */
  readonly replies: Record<string, Reply | ((request: OutsideRequest) => Reply)> = usualReplies()
  url = ''
  /** Without one the manager doesn't offer to sign in. */
  accountService?: AccountService
  /** What the list of DayZ servers says of an address and query port. Without it there is no list. */
  findDayzServer?: (address: string, port: string) => object

  private readonly web = createServer(async (request, response) => {
    // Pages call some of these services directly, from another origin.
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Access-Control-Allow-Headers', '*')
    if (request.method === 'OPTIONS') return void response.writeHead(204).end()

    const path = pathOf(request)
    const body = String(await buffer(request))
    const received = { method: request.method ?? '', path, headers: request.headers, body }
    this.requests.push(received)
    const planned = this.replies[`${request.method} ${path}`] ?? this.usualReply(path)
    const reply = typeof planned === 'function' ? planned(received) : planned
    response.statusCode = reply.status ?? 200
    const isRaw = typeof reply.body === 'string' || reply.body instanceof Uint8Array
    response.end(isRaw ? reply.body : JSON.stringify(reply.body))
  })

  async start(): Promise<this> {
    await new Promise<void>(done => this.web.listen(0, '127.0.0.1', done))
    this.url = `http://127.0.0.1:${(this.web.address() as AddressInfo).port}`
    return this
  }

  /** Sends the host process here instead of to the real services. */
  hostAddresses(): Addresses {
    const { url, clientId } = this.accountService ?? { url: this.url, clientId: '' }
    const account = { enabled: !!this.accountService, authorizeBase: url, apiBase: url, clientId }
    return { originOf: () => this.url, countryEcho: this.url, ipData: this.url, account }
  }

  /** Sends the page here; to be set as its global `outsideAddressOverrides`. */
  pageAddresses(): Record<string, string> {
    return {
      countryEcho: this.url,
      contentOrigin: this.url,
      statusService: this.url,
      feedbackService: this.url,
      helpSite: this.url,
      changelogFeed: `${this.url}/changelog.rss`,
      countryBorders: `${this.url}/maps/countries.geojson`,
      dayzServerList: this.url,
      discord: this.url.replace('127.0.0.1', 'discord.localhost'),
    }
  }

  /** Forgets what was asked and what a test wanted to see different. */
  reset() {
    this.requests.length = 0
    for (const route of Object.keys(this.replies)) delete this.replies[route]
    Object.assign(this.replies, usualReplies())
  }

  async stop() {
    this.web.closeAllConnections()
    await new Promise(done => this.web.close(done))
  }

  /** Workshop catalogues and addresses by the dozen look alike. */
  private usualReply(path: string): Reply {
    if (path.startsWith('/workshop/')) return { body: [] }
    if (path.startsWith('/json/'))
      return { body: { as: 'AS64500', org: 'Host', isp: 'Host', countryCode: 'DE' } }
    if (path.startsWith('/api/webhooks/')) return { body: { name: 'alerts' } }
    const [, address, port] = /^\/api\/v1\/query\/(.+)\/(.+)$/.exec(path) ?? []
    if (address && port && this.findDayzServer) return { body: this.findDayzServer(address, port) }
    return { status: 404, body: {} }
  }
}
