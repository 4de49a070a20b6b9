import { computed, ref, watch } from 'vue'
import { defineStore } from 'pinia'
import { agentIsAtLeast } from '../access/permissions'
import { askAgent } from '../asking/askAgent'
import { getConnection } from '../connections/registry'
import { holdAgent } from '../connections/agentWork'
import { holdWindow } from '../editing/leaveGuard'
import { notifyFailure } from '../notifications/notifyFailure'
import { askPower, startAgain } from '../power/askPower'
import { tell, tellFailure, UNTIL_CLOSED, type PowerStep } from '../power/powerMessages'
import { followRestart } from '../power/restart'
import type { Answer, Failure } from '../protocol/envelope'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { aboutServer } from '../servers/about'
import { isBeingRestored } from '../servers/backupWork'
import { holdServer, type LiveServer } from '../servers/liveServers'
import { isStopping } from '../servers/serverStates'
import { pause } from '../values/time'

/** A start, stop or restart of a game server that is under way. */
export interface ServerAction {
  id: number
  type: 'server.start' | 'server.stop' | 'server.restart'
  agent: string
  serverId: string
  /** What the operator calls the server. */
  serverName: string
  /** In "grace" the agent has accepted a restart and the server is to come back. */
  phase: 'stopping' | 'grace' | 'starting'
  /** Whole seconds left, while a countdown runs. */
  countdown?: number
  /** Whole seconds of the last countdown. */
  countdownTotal?: number
  /** The server is on screen and shows the action itself. */
  presented: boolean
  /** The operator closed the toast; the action goes on. */
  dismissed: boolean
  /** The operator killed the server meanwhile, so a failure is none. */
  killed: boolean
  /** Since the press, the agent has shown the server on its way down. */
  wasGoingDown: boolean
}

export interface ServerOperation {
  agent: string
  serverId: ServerId
  serverName?: string
  /** How long players are warned before the server goes down. */
  shutdownSeconds?: number | null
  /** The caller tells the operator how it ended. A restart then starts nothing after a refused stop. */
  isQuiet?: boolean
  /** Stops and starts the server also where the agent could restart it by itself. */
  isInSteps?: boolean
  /** Holds the request for the start back until it is this server's turn. */
  inTurn?: <Result>(start: () => Promise<Result>) => Promise<Result>
}

/** How an operation ended: cancelled and killed ones have neither worked nor failed. */
export type PowerOutcome =
  | { status: 'ok' }
  | { status: 'cancelled' }
  /** Somebody else has called the shutdown off. */
  | { status: 'called off' }
  | { status: 'killed' }
  | (Failure & { step: PowerStep })

type Server = [agent: string, serverId: ServerId]

const NATIVE_RESTART_SINCE = '1.1.56'
const LOCKED_RETRIES = 6
const LOCKED_PAUSE_MS = 5_000
/** In these a server does nothing that was asked of it any more. */
const SETTLED = ['server.created', 'server.running', 'server.stopped', 'server.exited', 'server.crashed']

const CANCELLED = { status: 'cancelled' } as const
const CALLED_OFF = { status: 'called off' } as const
const OK = { status: 'ok' } as const

const isNamed = (agent?: string, serverId?: ServerId | null) =>
  Boolean(agent) && serverId !== undefined && serverId !== null && serverId !== ''

const actionTargetKey = (...[agent, serverId]: Server) => `${agent}\0${serverId}`

const supportsNativeRestart = (agent: string) => agentIsAtLeast(NATIVE_RESTART_SINCE, agent)

const isUnsent = (reply: Answer<'server_stop'>) => reply.status === 'error' && reply.error === 'unsent'

const startNow = <Result>(start: () => Promise<Result>) => start()

/** Runs starts, stops and restarts to their end, whatever screen the operator goes to meanwhile. */
export const useActionsStore = defineStore('actions', () => {
  const actions = ref<ServerAction[]>([])
  /** How many parts of the page show a server, and with it what is done to it. */
  const presentedTargets = ref<Record<string, number>>({})
  const killedTargets = ref<Record<string, true>>({})
  /** The shutdowns that are being called off, and what their agents answer. */
  const cancellations = ref<Record<string, Promise<Answer<'server_stop_cancel'>>>>({})

  let nextActionId = 1
  const countdownTimers = new Map<number, ReturnType<typeof setInterval>>()

  const find = (id: number) => actions.value.find(action => action.id === id)
  const actionFor = (...[agent, serverId]: Server) =>
    actions.value.find(action => action.agent === agent && action.serverId === String(serverId))

  const isCancelling = (...server: Server) => actionTargetKey(...server) in cancellations.value

  async function run(
    type: ServerAction['type'],
    operation: ServerOperation,
    perform: (id: number, operation: ServerOperation, live: LiveServer) => Promise<PowerOutcome>,
  ): Promise<PowerOutcome> {
    const { agent, serverId, serverName } = operation
    if (!isNamed(agent, serverId) || actionFor(agent, serverId)) return CANCELLED
    if (type !== 'server.stop' && isBeingRestored(agent, serverId)) return CANCELLED
    const id = nextActionId++
    actions.value.push({
      id,
      type,
      agent,
      serverId: String(serverId),
      serverName: serverName || String(serverId),
      phase: type === 'server.start' ? 'starting' : 'stopping',
      presented: actionTargetKey(agent, serverId) in presentedTargets.value,
      dismissed: false,
      killed: false,
      wasGoingDown: false,
    })
    const { live, letGo } = holdServer(agent, serverId)
    const unfollow = watch(
      () => live.record,
      record => {
        noteServerState(agent, serverId, record?.state)
        const action = find(id)
        if (action && isStopping(record)) action.wasGoingDown = true
      },
    )
    try {
      return await holdAgent(agent, perform(id, operation, live))
    } catch (cause) {
      console.error(`[Actions] Server ${type.replace('server.', '')} failed:`, cause)
      return { status: 'error', error: String(cause), details: '', step: 'stop' }
    } finally {
      unfollow()
      letGo()
      removeAction(id)
    }
  }

  const runServerStart = (operation: ServerOperation) => run('server.start', operation, start)
  const runServerStop = (operation: ServerOperation) => run('server.stop', operation, stop)
  const runServerRestart = (operation: ServerOperation) =>
    run(
      'server.restart',
      operation,
      supportsNativeRestart(operation.agent) && !operation.isInSteps ? restartNatively : restartInSteps,
    )

  async function start(id: number, operation: ServerOperation, live: LiveServer): Promise<PowerOutcome> {
    // The record can tell the end of a start before the agent answers; that of a stop before it is none.
    let hasMoved = false
    const unfollow = watch(
      () => [live.record?.state, live.record?.internal_state?.busy] as const,
      ([state, isBusy], [before]) => {
        hasMoved ||= before !== undefined && before !== state
        if (hasMoved && !isBusy && SETTLED.includes(state ?? '')) removeAction(id)
      },
    )
    const { agent, serverId, isQuiet, inTurn = startNow } = operation
    const reply = await inTurn(() => askPower(agent, 'server_start', serverId))
    unfollow()
    if (isQuiet || reply.status === 'ok' || reply.error !== 'server-locked') {
      return tellStart(reply, operation, live)
    }

    // A process that was left behind holds the server.
    await askAgent(agent, 'server_force_kill', { server: serverId }, 1_000)
    for (let attempt = 1; ; attempt++) {
      await pause(LOCKED_PAUSE_MS)
      const reply = await askPower(agent, 'server_start', serverId)
      const outcome = await tellStart(reply, operation, live)
      if (outcome.status === 'ok' || attempt === LOCKED_RETRIES) return outcome
    }
  }

  async function tellStart(
    reply: Answer<'server_start'>,
    operation: ServerOperation,
    live: LiveServer,
    toldMs?: number,
  ): Promise<PowerOutcome> {
    if (reply.status === 'ok') {
      void live.refresh()
      tell('serverStartProgressing', operation)
      return OK
    }
    return tellFailure('start', reply, operation, toldMs)
  }

  async function stop(id: number, operation: ServerOperation, live: LiveServer): Promise<PowerOutcome> {
    const { agent, serverId, shutdownSeconds } = operation
    startCountdown(id, shutdownSeconds)
    const reply = await askPower(agent, 'server_stop', serverId)
    clearCountdown(id)
    // Of a cancelled stop either answer can come first.
    await cancellations.value[actionTargetKey(agent, serverId)]
    const action = find(id)
    if (!action || !getConnection(agent)) return CANCELLED // called off meanwhile, or nobody knows

    if (reply.status === 'ok') {
      tell('serverStopped', operation)
      return action.killed ? { status: 'killed' } : OK
    }
    return tellNoShutdown('stop', action, reply, operation, live)
  }

  /** Why a server didn't go down as it was to. */
  async function tellNoShutdown(
    step: 'stop' | 'restart',
    action: ServerAction,
    reply: Failure,
    operation: ServerOperation,
    live: LiveServer,
  ): Promise<PowerOutcome> {
    if (action.killed && !isUnsent(reply)) {
      tell('serverKilled', operation)
      return { status: 'killed' }
    }
    if (action.wasGoingDown) await live.refresh()
    if (action.wasGoingDown && live.record?.state === 'server.running' && !isStopping(live.record)) {
      tell('shutdownCancelled', operation)
      return CALLED_OFF
    }
    return tellFailure(step, reply, operation, UNTIL_CLOSED)
  }

  /** For agents that can't restart a server by themselves. Without the window nobody would start it again. */
  const restartInSteps: typeof stopThenStart = (id, operation, live) =>
    holdWindow(operation.agent, stopThenStart(id, operation, live))

  async function stopThenStart(
    id: number,
    operation: ServerOperation,
    live: LiveServer,
  ): Promise<PowerOutcome> {
    const stopped = await stop(id, operation, live)
    const hasReachedAgent = stopped.status === 'error' && !['unsent', 'lost'].includes(stopped.error)
    const action = find(id)
    // Whoever kills a server wants it down.
    if (!action || !(stopped.status === 'ok' || (hasReachedAgent && !operation.isQuiet))) return stopped

    action.phase = 'starting'
    const isWanted = () => find(id)?.killed === false
    const reply = hasReachedAgent
      ? await askPower(operation.agent, 'server_start', operation.serverId)
      : await startAgain(operation.agent, operation.serverId, isWanted, operation.inTurn)
    if (!find(id)) return CANCELLED
    if (!isWanted() && reply.status !== 'ok') return { status: 'killed' }
    return tellStart(reply, operation, live, UNTIL_CLOSED)
  }

  async function restartNatively(
    id: number,
    operation: ServerOperation,
    live: LiveServer,
  ): Promise<PowerOutcome> {
    const { agent, serverId, shutdownSeconds } = operation
    const runBefore = live.record?.runtime_since
    startCountdown(id, shutdownSeconds)
    const reply = await askPower(agent, 'server_restart', serverId)
    clearCountdown(id)
    await cancellations.value[actionTargetKey(agent, serverId)]
    const action = find(id)
    if (!action || !getConnection(agent)) return CANCELLED // called off meanwhile, or nobody knows
    if (reply.status !== 'ok') return tellNoShutdown('restart', action, reply, operation, live)
    if (action.killed) {
      tell('serverKilled', operation)
      return { status: 'killed' }
    }

    beginRestartGrace(id, reply.parameters?.restart_at)
    const outcome = await untilRestarted(id, agent, serverId, runBefore)
    if (outcome.status === 'called off') tell('shutdownCancelled', operation)
    return outcome.status === 'error' ? tellFailure('restart', outcome, operation, UNTIL_CLOSED) : outcome
  }

  /** `restartAt` is in seconds since 1970. */
  function beginRestartGrace(id: number, restartAt?: number) {
    const action = find(id)
    if (!action) return
    clearCountdown(id)
    action.phase = 'grace'
    if (restartAt && restartAt > 0) startCountdown(id, restartAt - Date.now() / 1000, 'grace')
  }

  /** The agent has accepted a restart: the server itself shows what becomes of it. */
  function untilRestarted(id: number, agent: string, serverId: ServerId, runBefore?: string) {
    const { live, letGo } = holdServer(agent, serverId, { isPolled: true })
    const follow = followRestart(Date.now(), runBefore, find(id)?.wasGoingDown)
    let isBegun = false
    return new Promise<PowerOutcome>(settle => {
      const unfollow = watch(
        [() => live.record, () => live.isGone || !getConnection(agent), () => find(id) === undefined],
        ([record, isGone, isOver]) => {
          const outcome = isGone || (isOver && !isBegun) ? CANCELLED : outcomeOf(record)
          if (!outcome) return
          unfollow()
          letGo()
          settle(outcome)
        },
      )
    })

    function outcomeOf(record?: ServerRecord): PowerOutcome | undefined {
      if (!record) return undefined
      const state = follow(record, Date.now())
      if (find(id)?.killed && (record.state === 'server.stopped' || state === 'failed')) {
        return { status: 'killed' }
      }
      if (state === 'waiting') return undefined
      isBegun = true
      finishRestartGrace(agent, serverId)
      if (state === 'starting') return undefined
      if (state === 'up') return OK
      // Whoever calls it off on this page is told so there.
      if (state === 'called off') return isCancelling(agent, serverId) ? CANCELLED : CALLED_OFF
      // A server that runs on as before was never asked.
      const error = record.state === 'server.running' ? 'lost' : (record.state?.replace('server.', '') ?? '')
      return { status: 'error', error, details: '', step: 'restart' }
    }
  }

  /** Counts down on whatever screen the operator is, for as long as the action stays in the phase. */
  function startCountdown(id: number, seconds: unknown, phase: ServerAction['phase'] = 'stopping') {
    clearCountdown(id)
    const action = find(id)
    const total = Math.ceil(Number(seconds))
    if (!action || !Number.isFinite(total) || total <= 0) return

    action.countdownTotal = total
    const end = Date.now() + total * 1000
    const tick = () => {
      const action = find(id)
      const left = Math.ceil((end - Date.now()) / 1000)
      if (action?.phase === phase && left > 0) action.countdown = left
      else clearCountdown(id)
    }
    countdownTimers.set(id, setInterval(tick, 1000))
    tick()
  }

  function clearCountdown(id: number) {
    clearInterval(countdownTimers.get(id))
    countdownTimers.delete(id)
    const action = find(id)
    if (action) action.countdown = undefined
  }

  function removeAction(id: number) {
    clearCountdown(id)
    if (find(id)) actions.value = actions.value.filter(action => action.id !== id)
  }

  /** Calls a shutdown off, also one that this page hasn't begun; one before an update goes with the update. */
  async function cancelShutdown(agent: string, serverId: ServerId, isForUpdate: boolean) {
    const key = actionTargetKey(agent, serverId)
    if (key in cancellations.value) return
    const skip = isForUpdate ? { force_update_skip: true } : {}
    const asking = askAgent(agent, 'server_stop_cancel', { server: serverId, ...skip }, 30_000)
    cancellations.value[key] = asking
    const reply = await asking
    delete cancellations.value[key]
    const about = aboutServer(agent, serverId)
    if (reply.status !== 'ok')
      return notifyFailure('ServerViewBase.notifications.failedToCancel', reply, {}, { about })

    if (!cancelServerRestart(agent, serverId)) finishRestartGrace(agent, serverId)
    tell('shutdownCancelled', { agent, serverId })
  }

  /** After the agent has called off a shutdown. False when no action of this page was behind it. */
  function cancelServerRestart(...server: Server) {
    const action = actionFor(...server)
    if (action?.phase !== 'stopping') return false
    removeAction(action.id)
    return true
  }

  /** Ends a server at once; `kill` asks its agent for that. After a refusal, what is under way goes on as before. */
  async function runServerKill<Result extends { status: string; error?: string }>(
    [agent, serverId]: Server,
    kill: () => Promise<Result>,
  ) {
    const key = actionTargetKey(agent, serverId)
    const action = actionFor(agent, serverId)
    noteRestartKilled(agent, serverId)
    killedTargets.value[key] = true
    try {
      const outcome = await kill()
      if (action && outcome.status === 'error' && outcome.error !== 'expired') action.killed = false
      return outcome
    } finally {
      delete killedTargets.value[key]
    }
  }

  function noteRestartKilled(...server: Server) {
    const action = actionFor(...server)
    if (action) action.killed = true
  }

  function noteServerState(agent: string, serverId: ServerId, state?: string) {
    const action = actionFor(agent, serverId)
    if (action?.phase === 'stopping' && state && state !== 'server.running') clearCountdown(action.id)
  }

  function finishRestartGrace(...server: Server) {
    const action = actionFor(...server)
    if (action?.phase === 'grace') removeAction(action.id)
  }

  function changePresence(server: Server, change: 1 | -1) {
    if (!isNamed(...server)) return
    const key = actionTargetKey(...server)
    const count = (presentedTargets.value[key] ?? 0) + change
    if (count > 0) presentedTargets.value[key] = count
    else delete presentedTargets.value[key]
    const action = actionFor(...server)
    if (action) action.presented = count > 0
  }

  const present = (...server: Server) => changePresence(server, 1)

  const unpresent = (...server: Server) => changePresence(server, -1)

  function dismiss(id: number) {
    const action = find(id)
    if (action) action.dismissed = true
  }

  return {
    actions,
    presentedTargets,
    actionFor,
    isKilling: (...server: Server) => actionTargetKey(...server) in killedTargets.value,
    isCancelling,
    toastActions: computed(() =>
      actions.value.filter(
        ({ type, agent, presented, dismissed, countdown }) =>
          type !== 'server.start' &&
          !presented &&
          !dismissed &&
          (countdown !== undefined || !!getConnection(agent)),
      ),
    ),
    runServerStart,
    runServerStop,
    runServerRestart,
    runServerKill,
    cancelShutdown,
    cancelServerRestart,
    noteRestartKilled,
    noteServerState,
    present,
    unpresent,
    dismiss,
    finishRestartGrace,
    startCountdown,
    beginRestartGrace,
    clearCountdown,
    removeAction,
  }
})
