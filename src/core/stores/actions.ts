import { computed, ref } from 'vue'
import { defineStore } from 'pinia'
import { isAgentVersionAtLeast } from '../access/versions'
import { askAgent } from '../asking/askAgent'
import { askPower } from '../power/askPower'
import { getConnection } from '../connections/registry'
import { notify } from '../notifications/notificationService'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Answer, Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { isStopping } from '../servers/serverStates'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'

/** A stop or restart of a game server that is under way. */
export interface ServerAction {
  id: number
  type: 'server.stop' | 'server.restart'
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
  /** The server's own view is on screen and shows the action itself. */
  presented: boolean
  /** The operator closed the toast; the action goes on. */
  dismissed: boolean
  /** The operator killed the server meanwhile, so a failure is none. */
  killed: boolean
}

export interface ServerOperation {
  agent: string
  serverId: ServerId
  serverName?: string
  /** How long players are warned before the server goes down. */
  shutdownSeconds?: number | null
}

/** What the server's view reports while an action runs. */
type Server = [agent: string, serverId: ServerId]

const GRACE_CHECK_MS = 5_000
const NATIVE_RESTART_SINCE = '1.1.56'
/** States in which a restarted server is no longer awaited. */
const BACK_OR_GONE = ['server.start', 'server.running', 'server.crashed', 'server.exited', 'server.removed']

const isNamed = (agent?: string, serverId?: ServerId | null) =>
  Boolean(agent) && serverId !== undefined && serverId !== null && serverId !== ''

const actionTargetKey = (...[agent, serverId]: Server) => `${agent}\0${serverId}`

const supportsNativeRestart = (agent: string) =>
  isAgentVersionAtLeast(getConnection(agent)?.systemInfo?.agent?.version, NATIVE_RESTART_SINCE)

/** Browser mode lets go of an agent for another one. It tells nothing more until the operator opens it again. */
const isLetGo = (agent: string) => getConnection(agent)?.availability === 'available'

const isUnsent = (reply: Answer<'server_stop'>) => reply.status === 'error' && reply.error === 'unsent'

/** Runs stops and restarts to their end, whatever screen the operator goes to meanwhile. */
export const useActionsStore = defineStore('actions', () => {
  const actions = ref<ServerAction[]>([])
  const presentedTargets = ref<Record<string, true>>({})

  let nextActionId = 1
  const countdownTimers = new Map<number, ReturnType<typeof setInterval>>()

  const find = (id: number) => actions.value.find(action => action.id === id)
  const actionFor = (...[agent, serverId]: Server) =>
    actions.value.find(action => action.agent === agent && action.serverId === String(serverId))

  async function run(
    type: ServerAction['type'],
    operation: ServerOperation,
    perform: (id: number, operation: ServerOperation) => Promise<unknown>,
  ) {
    const { agent, serverId, serverName } = operation
    if (!isNamed(agent, serverId) || actionFor(agent, serverId)) return
    const id = nextActionId++
    actions.value.push({
      id,
      type,
      agent,
      serverId: String(serverId),
      serverName: serverName || String(serverId),
      phase: 'stopping',
      presented: actionTargetKey(agent, serverId) in presentedTargets.value,
      dismissed: false,
      killed: false,
    })
    try {
      await perform(id, operation)
    } catch (cause) {
      console.error(`[Actions] Server ${type === 'server.stop' ? 'stop' : 'restart'} failed:`, cause)
    }
    if (find(id)?.phase !== 'grace') removeAction(id)
  }

  const runServerStop = (operation: ServerOperation) => run('server.stop', operation, stop)
  const runServerRestart = (operation: ServerOperation) =>
    run('server.restart', operation, supportsNativeRestart(operation.agent) ? restartNatively : stopThenStart)

  /** Says whether the agent has dealt with the stop, even if by refusing it. */
  async function stop(id: number, { agent, serverId, shutdownSeconds }: ServerOperation) {
    startCountdown(id, shutdownSeconds)
    const reply = await askPower(agent, 'server_stop', serverId)
    clearCountdown(id)
    const action = find(id)
    if (!action || isLetGo(agent)) return false // called off meanwhile, or nobody knows

    if (reply.status === 'ok') showOutcome('ServerViewBase.notifications.serverStopped')
    else if (action.killed && !isUnsent(reply)) showOutcome('ServerViewBase.notifications.serverKilled')
    else showFailure('ServerViewBase.notifications.failedToStop', reply)
    return !isUnsent(reply)
  }

  /** For agents that can't restart a server by themselves. */
  async function stopThenStart(id: number, operation: ServerOperation) {
    if (!(await stop(id, operation))) return
    const action = find(id)
    if (!action || action.killed) return // whoever kills a server wants it down
    action.phase = 'starting'

    const { agent, serverId } = operation
    const reply = await askPower(agent, 'server_start', serverId)
    if (!find(id)) return
    if (reply.status === 'ok') showOutcome('ServerViewBase.notifications.serverStartProgressing')
    else showFailure('ServerViewBase.notifications.failedToStart', reply)
  }

  async function restartNatively(id: number, { agent, serverId, shutdownSeconds }: ServerOperation) {
    startCountdown(id, shutdownSeconds)
    const reply = await askPower(agent, 'server_restart', serverId)
    clearCountdown(id)
    const action = find(id)
    if (!action || isLetGo(agent)) return // called off meanwhile, or nobody knows

    if (action.killed && !isUnsent(reply)) showOutcome('ServerViewBase.notifications.serverKilled')
    else if (reply.status === 'ok') beginRestartGrace(id, reply.parameters?.restart_at)
    else showFailure('ServerViewBase.notifications.failedToRestart', reply)
  }

  /** `restartAt` is in seconds since 1970. */
  function beginRestartGrace(id: number, restartAt?: number) {
    const action = find(id)
    if (!action) return
    clearCountdown(id)
    action.phase = 'grace'
    if (restartAt && restartAt > 0) startCountdown(id, restartAt - Date.now() / 1000, 'grace')
    void awaitRestart(id)
  }

  /** The server's own view may report the end of a restart first, but can miss it while the agent is away. */
  async function awaitRestart(id: number) {
    for (;;) {
      await new Promise(resolve => setTimeout(resolve, GRACE_CHECK_MS))
      const action = find(id)
      if (action?.phase !== 'grace') return

      const { agent, serverId } = action
      const reply = await askAgent(agent, 'server', { server: serverId })
      const isUnknown = reply.status === 'error' && ['unsent', 'expired'].includes(reply.error)
      const isAwaited = reply.status === 'ok' && isStopping(reply.server)
      if (!isUnknown && !isAwaited) return removeAction(id)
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
    actions.value = actions.value.filter(action => action.id !== id)
  }

  /** After the agent has called off a shutdown. False when no action of this page was behind it. */
  function cancelServerRestart(...server: Server) {
    const action = actionFor(...server)
    if (action?.phase !== 'stopping') return false
    removeAction(action.id)
    return true
  }

  function noteRestartKilled(...server: Server) {
    const action = actionFor(...server)
    if (action) action.killed = true
  }

  function noteServerState(agent: string, serverId: ServerId, state?: string) {
    const action = actionFor(agent, serverId)
    if (!action || !state) return
    if (action.phase === 'stopping' && state !== 'server.running') clearCountdown(action.id)
    if (BACK_OR_GONE.includes(state)) finishRestartGrace(agent, serverId)
  }

  function finishRestartGrace(...server: Server) {
    const action = actionFor(...server)
    if (action?.phase === 'grace') removeAction(action.id)
  }

  function present(...server: Server) {
    if (!isNamed(...server)) return
    presentedTargets.value[actionTargetKey(...server)] = true
    const action = actionFor(...server)
    if (action) action.presented = true
  }

  function unpresent(...server: Server) {
    if (!isNamed(...server)) return
    delete presentedTargets.value[actionTargetKey(...server)]
    const action = actionFor(...server)
    if (action) action.presented = false
  }

  function dismiss(id: number) {
    const action = find(id)
    if (action) action.dismissed = true
  }

  return {
    actions,
    presentedTargets,
    actionFor,
    toastActions: computed(() =>
      actions.value.filter(
        ({ agent, presented, dismissed, countdown }) =>
          !presented && !dismissed && (countdown !== undefined || !isLetGo(agent)),
      ),
    ),
    runServerStop,
    runServerRestart,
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

const showOutcome = (key: TextKey) => notify({ type: 'info', text: translate(key) })

/** An agent that is away has no error code: the reason stands alone. */
const showFailure = (key: TextKey, failure: Failure) =>
  notifyFailure(
    key,
    failure.error === 'unsent' ? { ...failure, error: failure.details, details: '' } : failure,
  )
