import { computed, ref } from 'vue'
import { getConnection } from '../connections/registry'
import type { ServerId } from '../protocol/servers'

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
  /** The operator has killed or stopped the server meanwhile: it isn't to start any more, and a failure is none. */
  killed: boolean
  /** Since the press, the agent has shown the server on its way down. */
  wasGoingDown: boolean
}

export type ActionList = ReturnType<typeof createActionList>

export type Server = [agent: string, serverId: ServerId]

export const actionTargetKey = (...[agent, serverId]: Server) => `${agent}\0${serverId}`

export const isNamed = (agent?: string, serverId?: ServerId | null) =>
  Boolean(agent) && serverId !== undefined && serverId !== null && serverId !== ''

/** What is being done with servers, one thing with each at a time, and how long players are still warned. */
export function createActionList() {
  const actions = ref<ServerAction[]>([])
  /** How many parts of the page show a server, and with it what is done to it. */
  const presentedTargets = ref<Record<string, number>>({})

  let nextActionId = 1
  /** All whose work goes on. Some leave the list before that, when their server shows the rest by itself. */
  const underWay = new Map<number, ServerAction>()
  const countdownTimers = new Map<number, ReturnType<typeof setInterval>>()

  const find = (id: number) => actions.value.find(action => action.id === id)
  const concerns = (action: ServerAction, [agent, serverId]: Server) =>
    action.agent === agent && action.serverId === String(serverId)
  const actionFor = (...server: Server) => actions.value.find(action => concerns(action, server))

  /** Answers the id of the new action. */
  function add(type: ServerAction['type'], [agent, serverId]: Server, serverName?: string) {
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
    underWay.set(id, find(id)!)
    return id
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

  /** Once nothing more is done for the action. */
  function endAction(id: number) {
    removeAction(id)
    underWay.delete(id)
  }

  const isKilled = (id: number) => underWay.get(id)?.killed === true

  /** `restartAt` is in seconds since 1970. */
  function beginRestartGrace(id: number, restartAt?: number) {
    const action = find(id)
    if (!action) return
    clearCountdown(id)
    action.phase = 'grace'
    if (restartAt && restartAt > 0) startCountdown(id, restartAt - Date.now() / 1000, 'grace')
  }

  /** After the agent has called off a shutdown. False when no action of this page was behind it. */
  function cancelServerRestart(...server: Server) {
    const action = actionFor(...server)
    if (action?.phase !== 'stopping') return false
    removeAction(action.id)
    return true
  }

  /** Answers the actions that hear of it for the first time. */
  function noteRestartKilled(...server: Server) {
    const concerned = [...underWay.values()].filter(action => !action.killed && concerns(action, server))
    for (const action of concerned) action.killed = true
    return concerned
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
    find,
    actionFor,
    toastActions: computed(() =>
      actions.value.filter(
        ({ type, agent, presented, dismissed, countdown }) =>
          type !== 'server.start' &&
          !presented &&
          !dismissed &&
          (countdown !== undefined || !!getConnection(agent)),
      ),
    ),
    add,
    removeAction,
    endAction,
    isKilled,
    startCountdown,
    clearCountdown,
    beginRestartGrace,
    finishRestartGrace,
    cancelServerRestart,
    noteRestartKilled,
    noteServerState,
    present,
    unpresent,
    dismiss,
  }
}
