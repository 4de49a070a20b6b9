import { watch } from 'vue'
import { askAgent } from '../asking/askAgent'
import { getConnection } from '../connections/registry'
import { holdWindow } from '../editing/leaveGuard'
import type { Answer, Failure } from '../protocol/envelope'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { holdServer, type LiveServer } from '../servers/liveServers'
import { isStopping } from '../servers/serverStates'
import { pause } from '../values/time'
import type { ActionList, Server, ServerAction } from './actionList'
import { askPower, startAgain } from './askPower'
import {
  tellCalledOff,
  tellOutcome,
  tellStepFailure,
  UNTIL_CLOSED,
  whyDown,
  type PowerStep,
} from './powerMessages'
import { prepareStart } from './prepareStart'
import { followRestart } from './restart'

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
  /** The server runs on, and this page hasn't called its shutdown off. The agent may have said why. */
  | { status: 'called off'; reason?: string }
  | { status: 'killed' }
  | (Failure & { step: PowerStep })

const LOCKED_RETRIES = 6
const LOCKED_PAUSE_MS = 5_000
/** In these a server does nothing that was asked of it any more. */
const SETTLED = ['server.created', 'server.running', 'server.stopped', 'server.exited', 'server.crashed']

export const CANCELLED = { status: 'cancelled' } as const
export const OK = { status: 'ok' } as const
const KILLED = { status: 'killed' } as const

const isUnsent = (reply: Answer<'server_stop'>) => reply.status === 'error' && reply.error === 'unsent'

const startNow = <Result>(start: () => Promise<Result>) => start()

/**
 * How a start, a stop and a restart go, from the request to what the operator is told. Each belongs to an action of the
 * list, by its id. While this page has the shutdown of a server called off, `cancellationOf` is what the agent answers.
 */
export function createPowerRuns(
  {
    find,
    isKilled,
    removeAction,
    startCountdown,
    clearCountdown,
    beginRestartGrace,
    finishRestartGrace,
  }: ActionList,
  cancellationOf: (...server: Server) => Promise<unknown> | undefined,
) {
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
    // Until its turn comes, the server may be killed, or have its game copied.
    const mayStart = () => !isKilled(id) && live.record?.state !== 'server.updating'
    const askStart = prepareStart(serverId, live, mayStart)
    const reply = await inTurn(askStart)
    unfollow()
    if (!reply) return CANCELLED
    if (isQuiet || reply.status === 'ok' || reply.error !== 'server-locked') {
      return tellStart(id, reply, operation, live)
    }

    // Once free, the server may have its game updated at once. Then its agent refuses, which is told.
    const askAgain = prepareStart(serverId, live, () => !isKilled(id))
    // A process that was left behind holds the server.
    await askAgent(agent, 'server_force_kill', { server: serverId }, 1_000)
    for (let attempt = 1; ; attempt++) {
      await pause(LOCKED_PAUSE_MS)
      const reply = await askAgain()
      if (!reply) return CANCELLED
      const outcome = tellStart(id, reply, operation, live)
      const isOver = reply.status === 'ok' || reply.error === 'in_use'
      if (isOver || attempt === LOCKED_RETRIES) return outcome
    }
  }

  function tellStart(
    id: number,
    reply: Answer<'server_start'>,
    operation: ServerOperation,
    live: LiveServer,
    toldMs?: number,
  ): PowerOutcome {
    if (reply.status === 'ok') {
      void live.refresh()
      tellOutcome('serverStartProgressing', operation)
      return OK
    }
    return isKilled(id) ? KILLED : tellStepFailure('start', reply, operation, toldMs)
  }

  /** Asks for what takes a server down, while its players are warned. Nothing if it was called off, or nobody knows. */
  async function askDown(
    id: number,
    request: 'server_stop' | 'server_restart',
    { agent, serverId, shutdownSeconds }: ServerOperation,
  ) {
    startCountdown(id, shutdownSeconds)
    const reply = await askPower(agent, request, serverId)
    clearCountdown(id)
    // Of a cancelled stop either answer can come first.
    await cancellationOf(agent, serverId)
    const action = find(id)
    return action && getConnection(agent) ? { reply, action } : undefined
  }

  async function stop(id: number, operation: ServerOperation, live: LiveServer): Promise<PowerOutcome> {
    const answered = await askDown(id, 'server_stop', operation)
    if (!answered) return CANCELLED
    const { reply, action } = answered
    if (reply.status === 'ok') {
      tellOutcome('serverStopped', operation)
      return action.killed ? KILLED : OK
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
    const wasKilled = () => action.killed && !isUnsent(reply)
    if (action.wasGoingDown && !wasKilled()) await live.refresh()
    if (wasKilled()) {
      tellOutcome('serverKilled', operation)
      return KILLED
    }
    if (action.wasGoingDown && live.record?.state === 'server.running' && !isStopping(live.record)) {
      return tellCalledOff(operation, reply)
    }
    return tellStepFailure(step, reply, operation, UNTIL_CLOSED)
  }

  /** For agents that can't restart a server by themselves. Without the window nobody would start it again. */
  const restartInSteps: typeof stopThenStart = (id, operation, live) =>
    holdWindow(operation.agent, stopThenStart(id, operation, live))

  async function stopThenStart(
    id: number,
    operation: ServerOperation,
    live: LiveServer,
  ): Promise<PowerOutcome> {
    const { agent, serverId, isQuiet, inTurn } = operation
    const isWanted = () => !isKilled(id)
    const askStart = prepareStart(serverId, live, isWanted)
    const stopped = await stop(id, operation, live)
    const hasReachedAgent = stopped.status === 'error' && !['unsent', 'lost'].includes(stopped.error)
    const action = find(id)
    // Whoever kills a server wants it down.
    if (!action || !(stopped.status === 'ok' || (hasReachedAgent && !isQuiet))) return stopped

    action.phase = 'starting'
    const reply = hasReachedAgent
      ? await askStart()
      : await startAgain(agent, serverId, askStart, isWanted, inTurn)
    return reply ? tellStart(id, reply, operation, live, UNTIL_CLOSED) : KILLED
  }

  async function restartNatively(
    id: number,
    operation: ServerOperation,
    live: LiveServer,
  ): Promise<PowerOutcome> {
    const runBefore = live.record?.runtime_since
    const answered = await askDown(id, 'server_restart', operation)
    if (!answered) return CANCELLED
    const { reply, action } = answered
    if (reply.status !== 'ok') return tellNoShutdown('restart', action, reply, operation, live)
    if (action.killed) {
      tellOutcome('serverKilled', operation)
      return KILLED
    }

    beginRestartGrace(id, reply.parameters?.restart_at)
    const outcome = await untilRestarted(id, operation, runBefore)
    if (outcome.status === 'called off') return tellCalledOff(operation)
    return outcome.status === 'error' ? tellStepFailure('restart', outcome, operation, UNTIL_CLOSED) : outcome
  }

  /** The agent has accepted a restart: the server itself shows what becomes of it. */
  function untilRestarted(id: number, { agent, serverId }: ServerOperation, runBefore?: string) {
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
      if (isKilled(id) && (record.state === 'server.stopped' || state === 'failed')) return KILLED
      if (state === 'waiting') return undefined
      isBegun = true
      finishRestartGrace(agent, serverId)
      if (state === 'starting') return undefined
      if (state === 'up') return OK
      // Whoever calls it off on this page is told so there.
      if (state === 'called off')
        return cancellationOf(agent, serverId) ? CANCELLED : { status: 'called off' }
      // A server that runs on as before was never asked.
      const error = record.state === 'server.running' ? 'lost' : whyDown(record.state)
      return { status: 'error', error, details: '', step: 'restart' }
    }
  }

  return { start, stop, restartInSteps, restartNatively }
}
