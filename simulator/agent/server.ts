import type { WholeNumber } from '@/core/protocol/envelope'
import type { ServerRecord, ServerState } from '@/core/protocol/servers'
import { TITLE_CATALOG, type TitleDefinition } from '@/core/titles/titleCatalog'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { WebSocket } from 'ws'
import type { SimulatedAgent } from './agent'
import type { SimulatedBackup } from './backups'
import { FileTree } from './fileTree'
import { Refusal } from './refusal'
import { freshRecord } from './serverRecord'

export interface ServerOptions {
  id?: string
  /** Key of the game title. */
  title?: string
  state?: ServerState
  /** The name that the operator gave it. */
  name?: string
  /** Further fields of the record, laid over the usual ones. */
  record?: ServerRecord
  /** The server's folder: path → text. */
  files?: Record<string, string | Buffer>
  /** What `server_gameconfig_read` tells. */
  gameConfig?: Record<string, unknown>
  /** What the game writes while it runs, and to which files. */
  console?: { files: string[]; lines: string[] }
}

export interface MetricsSample {
  id: number
  /** Unix seconds. */
  date: number
  cpu_usage: number
  memory_usage: number
  io?: ServerRecord['io']
  a2s?: ServerRecord['a2s']
  pellmark?: ServerRecord['pellmark']
}

interface ServerEvent {
  id: number
  /** Unix seconds. */
  date: number
  /** Such as "server.started". */
  event: string
  server: string
  /** JSON text, or "". */
  details: string
}

/** Why an agent takes a server down, and how it then warns the players. */
const warnings = {
  server_stop: 'shutdown',
  server_restart: 'shutdown',
  internal_initiate_server_update: 'update_game',
  internal_initiate_server_update_mod: 'update_mod',
} as const
type ShutdownAction = keyof typeof warnings

/** Ends a countdown before its time. */
interface Countdown {
  finish(): void
  cancel(): void
}

const COMMAND_ANSWERS: Record<string, string> = { version: '1.2', commands: '#kick\n#lock\n#shutdown\n' }

/** One game server of a simulated agent: its record, its files, and a life that goes on by itself. */
export class SimulatedServer {
  record: ServerRecord & { id: string }
  readonly files: FileTree
  gameConfig: Record<string, unknown>
  /** Oldest first. */
  readonly metrics: MetricsSample[] = []
  /** Newest first. */
  readonly events: ServerEvent[] = []
  readonly rconLog: { date: number; direction: 'in' | 'out'; payload: string }[] = []
  /** Newest first. */
  backups: SimulatedBackup[] = []
  /** Some backups lie in a folder that the agent no longer uses. */
  hasMisplacedBackups = false
  /** The game has a newer build than this server. */
  hasTitleUpdate = false
  /** What the game tells about itself to a query for its rules. */
  rules: Record<string, string> = { island: 'chernarusplus' }
  /** What the game answers to a command on its remote console. */
  answerCommand: (command: string) => string = command => COMMAND_ANSWERS[command] ?? `Done: ${command}`
  /** Whatever the page sent over its stream connections. */
  readonly streamInput: unknown[] = []
  /** A start is refused until the server was killed. */
  isLocked = false

  private readonly streams = new Set<WebSocket>()
  private countdown?: Countdown
  private steps = 0
  /** What a running game tells about itself. */
  private readonly a2s: ServerRecord['a2s']

  private readonly console: NonNullable<ServerOptions['console']>

  constructor(
    readonly agent: SimulatedAgent,
    options: ServerOptions,
  ) {
    this.files = new FileTree(agent.host.separator)
    this.console = options.console ?? { files: ['server_console.out'], lines: ['Still running'] }
    this.record = freshRecord(agent, options)
    this.a2s = this.record.a2s
    if (!this.isRunning) this.record.a2s = undefined
    this.gameConfig = structuredClone(options.gameConfig ?? {})
    for (const [path, content] of Object.entries(options.files ?? {})) this.files.write(path, content)
  }

  get id() {
    return this.record.id
  }

  get state() {
    return this.record.state
  }

  get isRunning() {
    return this.record.state === 'server.running'
  }

  private get isBusy() {
    return this.record.internal_state?.busy === true || this.state === 'server.updating'
  }

  /** Changes the state at once and tells the subscribers. */
  setState(state: ServerState) {
    const isUp = state === 'server.running'
    this.record.state = state
    if (this.isDown) this.applyPending()
    this.record.internal_state = { ...this.record.internal_state, rcon_connected: isUp }
    if (isUp)
      Object.assign(this.record, {
        runtime_since: goTime(new Date()),
        a2s: this.a2s && { ...this.a2s, players: 0 },
      })
    else Object.assign(this.record, { cpu_usage: 0, memory_usage: 0, a2s: undefined })
    const event = recordedEvents[state]
    if (event) this.addEvent(event)
    this.publishMetrics()
  }

  start() {
    if (this.isLocked) throw new Refusal('server-locked', 'Another process holds the server')
    if (this.isBusy) throw new Refusal('server-busy', 'The agent is working on this server')
    if (this.isRunning || this.state === 'server.start') return
    this.setState('server.start')
    this.agent.later(this.agent.pace.startingMs, () => {
      if (this.state === 'server.start') this.setState('server.running')
    })
  }

  /** Resolves once the server is down. */
  async stop(action: ShutdownAction = 'server_stop'): Promise<void> {
    if (this.isBusy) throw new Refusal('server-busy', 'The agent is working on this server')
    if (!this.isRunning && this.state !== 'server.start')
      throw new Refusal('server-not-running', 'The server is not running')

    this.record.internal_state = { ...this.record.internal_state, busy: true, action, cancellable: true }
    this.record.relevant_lrts = [this.stopTask(action)]
    this.publishMetrics()
    if (!(await this.countDown(action))) {
      this.becomeIdle()
      throw new Refusal('stop-cancelled', 'The shutdown was called off')
    }
    this.record.internal_state.cancellable = false
    if (!this.isDown) {
      this.setState('server.stopping')
      await this.pause(this.agent.pace.stoppingMs)
    }
    if (!this.isDown) this.setState('server.stopped')
    if (action === 'server_stop') this.becomeIdle()
  }

  /** The agent itself takes the server down, updates it, and starts it again. */
  async updateWhileRunning(what: 'game' | 'mod' = 'game') {
    try {
      await this.stop(
        what === 'game' ? 'internal_initiate_server_update' : 'internal_initiate_server_update_mod',
      )
    } catch {
      return // called off
    }
    await this.beUpdated()
    this.becomeIdle()
    this.start()
  }

  /** Answers with the time of the next start, in Unix seconds, as soon as the restart is accepted. */
  restart(): number {
    if (this.isBusy) throw new Refusal('server-busy', 'The agent is working on this server')
    if (!this.isRunning) {
      this.start()
      return unixSeconds(new Date())
    }
    const { restartPauseMs, stoppingMs } = this.agent.pace
    this.stop('server_restart').then(
      () =>
        this.agent.later(restartPauseMs, () => {
          if (this.record.internal_state?.action !== 'server_restart') return // killed meanwhile
          this.becomeIdle()
          this.start()
        }),
      () => {}, // called off
    )
    return Math.ceil((Date.now() + this.warningMs() + stoppingMs + restartPauseMs) / 1000)
  }

  /** The shutdown before an update is only called off together with the update. */
  cancelStop(skipsUpdate = false) {
    const isForUpdate = this.record.internal_state?.action?.startsWith('internal_initiate_server_update')
    if (!this.countdown || (isForUpdate && !skipsUpdate))
      throw new Refusal('nothing-to-cancel', 'No shutdown can be called off')
    this.countdown.cancel()
  }

  /** Ends the process at once and clears what was stuck. */
  kill() {
    this.isLocked = false
    if (!this.isDown) this.setState('server.stopped')
    else if (this.state !== 'server.created') this.record.state = 'server.stopped'
    this.countdown?.finish()
    this.becomeIdle()
  }

  /** The process ends by itself; a monitored one comes back after its grace period. */
  crash(state: 'server.crashed' | 'server.exited' = 'server.crashed') {
    this.setState(state)
    const { process_monitoring, grace_period = 0 } = this.record.process ?? {}
    if (!process_monitoring) return
    this.agent.later(grace_period * 1000, () => {
      if (this.state === state) this.start()
    })
  }

  addEvent(event: string, details: object | '' = '', date = new Date()) {
    const record: ServerEvent = {
      id: this.events.length + 1,
      date: unixSeconds(date),
      event,
      server: this.id,
      details: details && JSON.stringify(details),
    }
    this.events.unshift(record)
    this.agent.publish(this.id, event, record)
  }

  /** The game says something on its remote console. Rust wraps it in JSON. */
  say(message: string) {
    const title = Object.entries<TitleDefinition>(TITLE_CATALOG).find(([key]) => key === this.record.title)
    const isWrapped = title?.[1].family === 'rust'
    const text = isWrapped ? JSON.stringify({ Message: message, Identifier: 0 }) : message
    this.rconLog.push({ date: Date.now() / 1000, direction: 'out', payload: text })
    this.agent.publish(this.id, 'rcon.message', text)
  }

  /** A newer build is laid over the stopped server. */
  async beUpdated() {
    this.setState('server.updating')
    await this.agent.work()
    this.setState('server.stopped')
  }

  /** The agent works on the stopped server, which takes nothing else meanwhile. */
  async beWorkedOn() {
    if (this.isBusy) throw new Refusal('server-busy', 'The agent is working on this server')
    this.record.internal_state = { ...this.record.internal_state, busy: true }
    this.publishMetrics()
    await this.agent.work()
    this.becomeIdle()
  }

  addStream(stream: WebSocket) {
    this.streams.add(stream)
    stream.on('close', () => this.streams.delete(stream))
    stream.on('message', text => this.streamInput.push(JSON.parse(String(text))))
  }

  /** Shows a console line (a text) or a picture (a JPEG) to whoever watches the server. */
  stream(content: string | Buffer) {
    for (const stream of this.streams) stream.send(content)
  }

  endStreams() {
    for (const stream of this.streams) stream.close()
  }

  /** Moves the figures of a running server by one step, keeps them, and pushes them. */
  moveFigures() {
    if (!this.isRunning) return
    this.measure(new Date())
    this.publishMetrics()
    this.writeToConsole(this.console.lines[this.steps++ % this.console.lines.length]!)
  }

  /** One curve over time, so that what is pushed goes on where the history ends. */
  private measure(date: Date) {
    const minutes = date.getTime() / 60_000
    const phase = [...this.id].reduce((sum, sign) => sum + sign.charCodeAt(0), 0)
    const wave = (length: number, height: number) => height * Math.sin((minutes + phase) / length)
    const seats = this.record.a2s?.players_max ?? 60
    const players = Math.round(seats * (0.55 + wave(40, 0.3) + wave(7, 0.05)))
    const disk = this.record.io?.disk
    const measuredAt = this.metrics.at(-1)?.date
    const sinceThen = measuredAt === undefined ? 1 : minutes - measuredAt / 60
    const grown = (count: WholeNumber | undefined, aMinute: number) =>
      Number(count ?? 0) + Math.round(aMinute * sinceThen)

    this.record.cpu_usage = round(32 + wave(30, 12) + wave(3, 4) + wave(0.1, 0.8))
    this.record.memory_usage = round(24 + wave(60, 5))
    this.record.io = {
      disk: {
        r: grown(disk?.r, 300_000 + wave(5, 200_000)),
        w: grown(disk?.w, 120_000 + wave(4, 90_000)),
        r_count: grown(disk?.r_count, 24),
        w_count: grown(disk?.w_count, 9),
      },
    }
    this.record.a2s = {
      ...this.record.a2s,
      players,
      players_max: seats,
      players_queued: players === seats ? 3 : 0,
      fps: round(58 + wave(9, 6)),
      fps_avg: round(58 + wave(50, 3)),
    }
    this.keepSample(date)
  }

  /** The game prints a line; its log files grow. */
  writeToConsole(line: string) {
    for (const file of this.console.files) this.files.append(file, `${clockTime(new Date())} ${line}\n`)
  }

  /** Gives the server a past, one sample a minute. */
  addHistory(minutes: number) {
    const now = Date.now()
    for (let minute = minutes; minute > 0; minute--) this.measure(new Date(now - minute * 60_000))
    this.record.runtime_since = goTime(new Date(now - minutes * 60_000))
  }

  /** Tells the subscribers how the server is doing. */
  publishMetrics() {
    const { state, internal_state, runtime_since, cpu_usage = 0, memory_usage = 0, io, a2s } = this.record
    this.agent.publish(this.id, 'server.metrics', {
      id: this.metrics.at(-1)?.id ?? 0, // the sample's
      date: unixSeconds(new Date()),
      state,
      internal_state,
      runtime_since,
      cpu_usage,
      memory_usage,
      io,
      a2s,
    })
  }

  private keepSample(date: Date) {
    const { cpu_usage = 0, memory_usage = 0, io, a2s, pellmark } = this.record
    const id = (this.metrics.at(-1)?.id ?? 0) + 1
    this.metrics.push({ id, date: unixSeconds(date), cpu_usage, memory_usage, io, a2s, pellmark })
  }

  private applyPending() {
    const { updateWhileUp, ...process } = this.record.process ?? {}
    if (!updateWhileUp) return
    const applied = Object.entries(updateWhileUp).map(([key, value]) => {
      const now = process[key as 'ports']
      return [key, isPlainObject(now) && isPlainObject(value) ? { ...now, ...value } : value]
    })
    this.record.process = { ...process, ...Object.fromEntries(applied) }
  }

  private get isDown() {
    return this.state === 'server.stopped' || this.state === 'server.created'
  }

  private warningMs(action: ShutdownAction = 'server_stop') {
    return (this.record.game?.notifications?.[warnings[action]]?.timer ?? 0) * 1000
  }

  private stopTask(action: ShutdownAction) {
    const notifications = this.record.game?.notifications?.[warnings[action]]
    const start_time = unixSeconds(new Date())
    return { task_type: 'server_stop', completed: false, start_time, ...(notifications && { notifications }) }
  }

  /** Warns the players; false when the shutdown was called off. */
  private countDown(action: ShutdownAction): Promise<boolean> {
    return new Promise(done => {
      const end = (isOver: boolean) => {
        stopTimer()
        this.countdown = undefined
        done(isOver)
      }
      const stopTimer = this.agent.later(this.warningMs(action), () => end(true))
      this.countdown = { finish: () => end(true), cancel: () => end(false) }
    })
  }

  private pause(ms: number) {
    return new Promise<void>(done => this.agent.later(ms, done))
  }

  private becomeIdle() {
    this.record.relevant_lrts = []
    this.record.internal_state = {
      ...this.record.internal_state,
      busy: false,
      action: undefined,
      cancellable: false,
    }
    this.publishMetrics()
  }
}

const recordedEvents: Partial<Record<ServerState, string>> = {
  'server.running': 'server.started',
  'server.stopped': 'server.stopped',
  'server.crashed': 'server.crashed',
  'server.exited': 'server.exited',
}

/** The way in which agents write a moment: 2024-05-01 10:00:00 +0000 UTC. */
export function goTime(date: Date) {
  return `${date.toISOString().slice(0, 19).replace('T', ' ')} +0000 UTC`
}

function clockTime(date: Date) {
  return date.toISOString().slice(11, 19)
}

export function unixSeconds(date: Date) {
  return Math.floor(date.getTime() / 1000)
}

function round(figure: number) {
  return Math.round(figure * 10) / 10
}
