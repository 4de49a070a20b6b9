import { ref, watch } from 'vue'
import { defineStore } from 'pinia'
import { agentIsAtLeast } from '../access/permissions'
import { askAgent } from '../asking/askAgent'
import { holdAgent } from '../connections/agentWork'
import { notifyFailure } from '../notifications/notifyFailure'
import { actionTargetKey, createActionList, isNamed, type Server, type ServerAction } from './actionList'
import { tellOutcome } from './powerMessages'
import { CANCELLED, createPowerRuns, OK, type PowerOutcome, type ServerOperation } from './powerRuns'
import type { Answer } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { aboutServer } from '../servers/about'
import { isBeingRestored } from '../servers/backupWork'
import { findLiveServer, holdServer, type LiveServer } from '../servers/liveServers'
import { isStopping, isUp } from '../servers/serverStates'

const NATIVE_RESTART_SINCE = '1.1.56'

type Perform = (id: number, operation: ServerOperation, live: LiveServer) => Promise<PowerOutcome>
/** How an act on an agent ended. */
type Ending = { status: string; mayBeDone?: boolean }

/** Runs starts, stops and restarts to their end, whatever screen the operator goes to meanwhile. */
export const useActionsStore = defineStore('actions', () => {
  const list = createActionList()
  /** The last kill of each server, until it is done or the server is started again. */
  const killedTargets = ref<Record<string, symbol>>({})
  /** The shutdowns that are being called off, and what their agents answer. */
  const cancellations = ref<Record<string, Promise<Answer<'server_stop_cancel'>>>>({})
  const cancellationOf = (...server: Server) => cancellations.value[actionTargetKey(...server)]
  const runs = createPowerRuns(list, cancellationOf)
  /** How the actions end that are under way, by their ids. */
  const outcomes = new Map<number, Promise<PowerOutcome>>()

  async function run(type: ServerAction['type'], operation: ServerOperation, perform: Perform) {
    const { agent, serverId, serverName } = operation
    if (!isNamed(agent, serverId) || list.actionFor(agent, serverId)) return CANCELLED
    if (type !== 'server.stop' && isBeingRestored(agent, serverId)) return CANCELLED
    // A kill that is under way ends here: what it would still send would hit the server that is being started.
    if (type !== 'server.stop') delete killedTargets.value[actionTargetKey(agent, serverId)]
    const id = list.add(type, [agent, serverId], serverName)
    const outcome = runToEnd(id, type, operation, perform)
    outcomes.set(id, outcome)
    return outcome
  }

  async function runToEnd(
    id: number,
    type: ServerAction['type'],
    operation: ServerOperation,
    perform: Perform,
  ): Promise<PowerOutcome> {
    const { agent, serverId } = operation
    const { live, letGo } = holdServer(agent, serverId)
    const unfollow = watch(
      () => live.record,
      record => {
        list.noteServerState(agent, serverId, record?.state)
        const action = list.find(id)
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
      list.endAction(id)
      outcomes.delete(id)
    }
  }

  const runServerStart = (operation: ServerOperation) => run('server.start', operation, runs.start)

  /** Takes back the start that a restart still owes. Then the stop is done, unless that start had got through. */
  async function runServerStop(operation: ServerOperation): Promise<PowerOutcome> {
    const { agent, serverId } = operation
    const action = list.actionFor(agent, serverId)
    const isStartingAgain = action?.type === 'server.restart' && action.phase === 'starting'
    const owesStart = isStartingAgain && !isUp(findLiveServer(agent, serverId)?.record)
    if (action && !owesStart) return CANCELLED
    return takeDown([agent, serverId], async () => {
      const restart = action && (await outcomes.get(action.id))
      if (restart?.status !== 'killed') return run('server.stop', operation, runs.stop)
      tellOutcome('serverStopped', operation)
      return OK
    })
  }

  function runServerRestart(operation: ServerOperation) {
    const isNative = agentIsAtLeast(NATIVE_RESTART_SINCE, operation.agent) && !operation.isInSteps
    return run('server.restart', operation, isNative ? runs.restartNatively : runs.restartInSteps)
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
    const act = 'ServerViewBase.buttons.cancelShutdown'
    if (reply.status !== 'ok')
      return notifyFailure('ServerViewBase.notifications.failedToCancel', reply, { about, act })

    if (!list.cancelServerRestart(agent, serverId)) list.finishRestartGrace(agent, serverId)
    tellOutcome('shutdownCancelled', { agent, serverId })
  }

  /** What is under way with the server hears that it is to be down. After a refusal, it goes on as before. */
  async function takeDown<Result extends Ending>(server: Server, act: () => Promise<Result>) {
    const concerned = list.noteRestartKilled(...server)
    const outcome = await act()
    if (outcome.status === 'error' && !outcome.mayBeDone) {
      for (const action of concerned) action.killed = false
    }
    return outcome
  }

  /** Ends a server at once; `kill` asks its agent for that. */
  async function runServerKill<Result extends Ending>(
    [agent, serverId]: Server,
    kill: () => Promise<Result>,
  ) {
    const key = actionTargetKey(agent, serverId)
    const thisKill = (killedTargets.value[key] = Symbol())
    try {
      const outcome = await takeDown([agent, serverId], () => holdAgent(agent, kill()))
      // A start that still waits for its turn won't come now. Off the list, it keeps nobody from another one.
      const action = list.actionFor(agent, serverId)
      const isOver = outcome.status === 'ok' && action?.killed && action.phase === 'starting'
      if (isOver) list.removeAction(action.id)
      return outcome
    } finally {
      if (killedTargets.value[key] === thisKill) delete killedTargets.value[key]
    }
  }

  return {
    ...list,
    isKilling: (...server: Server) => actionTargetKey(...server) in killedTargets.value,
    isCancelling: (...server: Server) => cancellationOf(...server) !== undefined,
    runServerStart,
    runServerStop,
    runServerRestart,
    runServerKill,
    cancelShutdown,
  }
})
