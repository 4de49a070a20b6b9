import { randomUUID } from 'node:crypto'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import type { AgentEvent, AgentPlugin } from '@/core/protocol/agentUpkeep'
import type { BackupTarget } from '@/core/protocol/backups'
import type { AgentAction } from '@/core/protocol/envelope'
import type { FirewallRule } from '@/core/protocol/firewall'
import type { ScheduledTask, TaskExecution } from '@/core/protocol/tasks'
import type { AuditEvent, UserSpace } from '@/core/protocol/users'
import type { WebhookDelivery, WebhookRecord } from '@/core/protocol/webhooks'
import { parseExactJson } from '@/core/values/exactNumbers'
import { actions, type Parameters } from './actions'
import type { SimulatedApplication } from './applications'
import { Downloads } from './downloads'
import { Host, type HostOptions } from './host'
import { answerHttp, pathOf } from './http'
import { ModRepository } from './mods'
import { Refusal } from './refusal'
import { checkRight } from './rights'
import { type ServerOptions, SimulatedServer, unixSeconds } from './server'
import { Session } from './session'
import { Steam } from './steam'
import { Titles } from './titles'
import { Transfers } from './transfers'
import { Tricks } from './tricks'
import { type AgentUser, Users } from './users'

/** How long a test waits for a request at most. */
const PATIENCE_MS = 15_000

const KEPT_AUDIT_EVENTS = 5_000

export interface AgentOptions extends HostOptions {
  /** A free one is taken when it is left out. */
  port?: number
  /** Who may sign in; by default an administrator. */
  user?: Partial<AgentUser>
  /** How long the steps of a server's life take. */
  pace?: Partial<Pace>
  /** How often figures move and are pushed; without it, only when asked. */
  figuresEveryMs?: number
}

interface Pace {
  startingMs: number
  stoppingMs: number
  /** From the end of a restarting server to its next start. */
  restartPauseMs: number
  /** Whatever copies, installs or downloads. */
  workMs: number
}

interface LoggedRequest {
  action: string
  parameters: Parameters
  user: string
}

/**
 * An agent as the manager meets it: one port for HTTP and sockets, sign-in, state that changes.
 * What it understands is in the files of its areas; `actions.ts` joins them.
 */
export class SimulatedAgent extends Tricks {
  readonly host: Host
  readonly users: Users
  readonly transfers = new Transfers()
  readonly pace: Pace
  /** Every request, in the order of arrival. */
  readonly requests: LoggedRequest[] = []
  /** Every request to the HTTP side, such as "GET /". */
  readonly visits: string[] = []
  readonly sessions = new Set<Session>()
  servers: SimulatedServer[] = []
  readonly archives: { name: string; created_at: string; server: SimulatedServer }[] = []
  readonly downloads = new Downloads(this)
  readonly titles = new Titles(this)
  readonly mods = new ModRepository(this)
  readonly backupTargets: BackupTarget[] = []
  readonly applications: SimulatedApplication[] = []
  readonly firewallRules: FirewallRule[] = []
  readonly tasks: ScheduledTask[] = []
  readonly taskExecutions: TaskExecution[] = []
  readonly webhooks: WebhookRecord[] = []
  readonly webhookDeliveries: WebhookDelivery[] = []
  readonly userSpaces: UserSpace[] = []
  readonly auditEvents: AuditEvent[] = []
  /** Newest first. */
  readonly events: AgentEvent[] = []
  readonly steam = new Steam()
  readonly plugins: AgentPlugin[] = [{ name: 'steamdownloader', version: '1.4.0', details: {} }]
  readonly config = { stored: 'port = 8090\n', applied: 'port = 8090\n' }
  mcpToken?: { prefix: string; createdAt: number }
  port = 0
  /** How listings name what lies below the folder that was asked for. */
  listingForm: 'full' | 'bare' | 'wrapped' = 'full'
  /** What stands behind the agent and is asked through it, by the proxied action. */
  readonly services: Record<string, () => Record<string, unknown>> = {
    installation_details: () => ({ installation: { connection: { addr: this.host.publicAddress } } }),
    titles: () => ({ titles: this.titles.catalogue() }),
    universe_status: () => ({
      universe_status: {
        'steam:indexer': true,
        'steam:workshop:dayz': true,
        'bisystems:workshop:areforger': true,
        'steam:workshop:squad': true,
        'steam:workshop:palworld': true,
        'steam:workshop:pzomboid': true,
      },
    }),
  }
  /** Writes null for lists that are empty. */
  writesEmptyListsAsNull = false
  /** Turns every sign-in away for a while, as after too many wrong ones. */
  blocksSignIn = false

  /** Which server's stream a token opens. */
  readonly streamTokens = new Map<string, SimulatedServer>()

  private isFrozen = false
  private readonly connections = new Set<Socket>()
  private readonly web: Server
  private readonly sockets: WebSocketServer
  private readonly timers = new Set<NodeJS.Timeout>()
  private readonly waiting = new Set<() => void>()

  constructor(private readonly options: AgentOptions = {}) {
    super()
    this.host = new Host(options)
    this.users = new Users(options.user)
    this.pace = { startingMs: 50, stoppingMs: 50, restartPauseMs: 50, workMs: 50, ...options.pace }
    this.sockets = new WebSocketServer({ noServer: true, handleProtocols: () => 'SMP1.0' })
    this.web = createServer((request, response) => {
      if (!this.isFrozen) void answerHttp(this, request, response)
    })
    this.web.on('upgrade', (request, socket, head) => {
      if (!this.isFrozen) this.welcome(request, socket, head)
    })
    this.web.on('connection', socket => {
      this.connections.add(socket)
      socket.on('close', () => this.connections.delete(socket))
    })
  }

  get url() {
    return `ws://127.0.0.1:${this.port}/ws`
  }

  /** The first user, as the manager would save it. */
  get credentials() {
    const { name, password } = this.users.first
    return { username: name, password }
  }

  async start(): Promise<this> {
    await this.listen()
    const { figuresEveryMs } = this.options
    if (figuresEveryMs) this.repeat(figuresEveryMs, () => this.moveFigures())
    return this
  }

  async stop() {
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
    await this.goAway()
  }

  /** The host is gone from the network until `comeBack`; its state stays. */
  async goAway() {
    for (const socket of this.connections) socket.destroy() // live streams too, and upgrades without an answer
    await new Promise(done => this.web.close(done))
  }

  /** The program hangs: its sockets stay open, new ones are taken in, and nothing is answered any more. */
  freeze() {
    this.isFrozen = true
    for (const session of this.sessions) session.freeze()
  }

  /** A long message fills the sockets: what is said from now on comes after it, once the test lets it pass. */
  fillSockets() {
    const sessions = [...this.sessions]
    for (const session of sessions) session.holdBack()
    return { letPass: () => sessions.forEach(session => session.letPass()) }
  }

  async comeBack() {
    await this.listen()
  }

  /** The program starts anew, and knows nothing more of what it was downloading. */
  async restart() {
    await this.goAway()
    this.downloads.forget()
    await this.comeBack()
  }

  hangUp() {
    for (const session of this.sessions) session.hangUp()
  }

  addServer(options: ServerOptions = {}): SimulatedServer {
    const server = new SimulatedServer(this, options)
    this.servers.push(server)
    return server
  }

  server(id: unknown): SimulatedServer {
    const server = this.servers.find(server => server.id === String(id))
    if (!server) throw new Refusal('unknown-server', `There is no server "${id}"`)
    return server
  }

  /** Sends a message that nobody asked for to every session. */
  push(message: { action: string } & Record<string, unknown>) {
    for (const session of this.sessions) session.send(message)
  }

  /** Sends what is no message at all. */
  babble(text: string) {
    for (const client of this.sockets.clients) client.send(text)
  }

  /** Sends an event of a server to the sessions that subscribed to it. */
  publish(topic: string, event: string, data: unknown) {
    for (const session of this.sessions) {
      if (session.topics.has(topic))
        session.send({ action: 'subscription_event', parameters: { topic, event, data } })
    }
  }

  /** Writes a line to the agent's own console. */
  log(line: string) {
    for (const session of this.sessions) {
      if (session.wantsConsoleOutput) session.send({ action: 'stdout', parameters: { log: line } })
    }
  }

  /** The parameters of every request for one action. */
  requestsFor(action: string): Parameters[] {
    return this.requests.filter(request => request.action === action).map(request => request.parameters)
  }

  /** Resolves with the parameters of the first request (or the n-th) for the action, also a past one. */
  received(action: string, count = 1, patienceMs = PATIENCE_MS): Promise<Parameters> {
    const find = () => this.requestsFor(action)[count - 1]
    return this.until(find, `request "${action}" (${count})`, patienceMs)
  }

  /** Resolves once the HTTP side was asked for this, such as "GET /". */
  async visited(route: string) {
    await this.until(() => this.visits.includes(route), `visit "${route}"`)
  }

  /** Tries again with every request that arrives. */
  private async until<Found>(
    find: () => Found | undefined,
    what: string,
    patienceMs = PATIENCE_MS,
  ): Promise<Found> {
    const deadline = Date.now() + patienceMs
    for (;;) {
      const found = find()
      if (found) return found
      const leftMs = deadline - Date.now()
      if (leftMs <= 0) throw new Error(`The agent saw no ${what} in time`)
      await new Promise<void>(next => {
        const wake = () => {
          clearTimeout(timer)
          this.waiting.delete(wake)
          next()
        }
        const timer = setTimeout(wake, leftMs)
        this.waiting.add(wake)
      })
    }
  }

  /** Remembers a request to the HTTP side. */
  noteVisit(route: string) {
    this.visits.push(route)
    this.wakeWaiting()
  }

  private wakeWaiting() {
    for (const wake of [...this.waiting]) wake()
  }

  /** Runs `act` later, unless the agent has stopped by then or the returned function was called. */
  later(delayMs: number, act: () => void): () => void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      act()
    }, delayMs)
    this.timers.add(timer)
    return () => {
      clearTimeout(timer)
      this.timers.delete(timer)
    }
  }

  /** The time that copying, installing and the like take. */
  work(): Promise<void> {
    return new Promise(done => this.later(this.pace.workMs, done))
  }

  /** Moves the figures of the host and its running servers by one step and pushes them. */
  moveFigures() {
    this.host.move()
    this.push({ action: 'agent_health', ...this.host.health() })
    for (const server of this.servers) server.moveFigures()
  }

  private repeat(everyMs: number, act: () => void) {
    this.later(everyMs, () => {
      act()
      this.repeat(everyMs, act)
    })
  }

  private async listen() {
    await new Promise<void>((done, fail) => {
      this.web.once('error', fail)
      this.web.listen(this.port || this.options.port, '127.0.0.1', () => {
        this.web.off('error', fail)
        done()
      })
    })
    this.port = (this.web.address() as AddressInfo).port
  }

  /** There is no login message: user name and password travel as subprotocols. */
  private welcome(request: IncomingMessage, socket: Duplex, head: Buffer) {
    const turnAway = (status: string) => socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
    const [protocol, name = '', password = ''] = (request.headers['sec-websocket-protocol'] ?? '')
      .split(',')
      .map(value => value.trim())
    const path = pathOf(request)
    if (protocol !== 'SMP1.0') return turnAway('400 Bad Request')
    if (path === '/stream') {
      const server = this.streamTokens.get(name)
      if (!server) return turnAway('401 Unauthorized')
      this.streamTokens.delete(name)
      return this.sockets.handleUpgrade(request, socket, head, stream => server.addStream(stream))
    }
    if (path !== '/ws') return turnAway('404 Not Found')
    if (this.blocksSignIn) return turnAway('429 Too Many Requests')
    const user = this.users.signIn(name, password)
    if (!user) return turnAway('401 Unauthorized')

    this.sockets.handleUpgrade(request, socket, head, webSocket =>
      this.openSession(webSocket, user, request.socket.remoteAddress ?? ''),
    )
  }

  private openSession(socket: WebSocket, user: AgentUser, ip: string) {
    const session = new Session(randomUUID(), user, ip, socket)
    this.sessions.add(session)
    socket.on('close', () => this.sessions.delete(session))
    socket.on('error', () => session.hangUp())
    socket.on('message', data => void this.takeMessage(session, String(data)))
  }

  private async takeMessage(session: Session, text: string) {
    let request: { action?: unknown; parameters?: Parameters; idempotence?: unknown }
    try {
      request = parseExactJson(text) as typeof request
    } catch {
      return session.send({ status: 'error', error: 'invalid-json', details: 'The message is not JSON' })
    }
    const action = String(request.action)
    const parameters = request.parameters ?? {}
    this.requests.push({ action, parameters, user: session.user.name })
    this.audit(session, action, parameters)
    this.wakeWaiting()

    const answer = await this.answerFor(session, action, parameters)
    session.send({ action, idempotence: request.idempotence, ...answer })
  }

  /** Writes down who asked for what, and forgets the oldest. */
  private audit({ id, user, ip }: Session, action: string, parameters: Parameters) {
    const date = unixSeconds(new Date())
    this.auditEvents.push({ date, action, user: user.name, session: id, ip_address: ip, parameters })
    if (this.auditEvents.length > KEPT_AUDIT_EVENTS) this.auditEvents.shift()
  }

  private async answerFor(session: Session, action: string, parameters: Parameters): Promise<object> {
    try {
      const reply = await this.play(action, parameters, async () => {
        const act = actions[action]
        if (!act) throw new Refusal('unknown-action', `This agent doesn't know "${action}"`)
        checkRight(this.users.rightsOf(session.user), action as AgentAction, parameters)
        return (await act(parameters as never, { agent: this, session })) ?? {}
      })
      return { status: 'ok', ...(this.writesEmptyListsAsNull ? withNullForEmptyLists(reply) : reply) }
    } catch (cause) {
      if (cause instanceof Refusal)
        return { status: 'error', error: cause.code, details: cause.details, ...cause.more }
      return { status: 'error', error: 'agent-error', details: (cause as Error).message }
    }
  }
}

function withNullForEmptyLists(reply: object): object {
  const write = ([name, value]: [string, unknown]) => {
    if (name === 'parameters') return [name, withNullForEmptyLists(value as object)]
    return [name, Array.isArray(value) && !value.length ? null : value]
  }
  return Object.fromEntries(Object.entries(reply).map(write))
}

export function startAgent(options?: AgentOptions): Promise<SimulatedAgent> {
  return new SimulatedAgent(options).start()
}
