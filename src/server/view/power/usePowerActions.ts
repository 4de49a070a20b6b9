import { computed, ref, watch, type Ref } from 'vue'
import { isAgentVersionAtLeast } from '@/core/access/versions'
import { askAgent } from '@/core/asking/askAgent'
import { askPower } from '@/core/power/askPower'
import { getConnection } from '@/core/connections/registry'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ServerRecord, ServerState } from '@/core/protocol/servers'
import { getServerDisplayName } from '@/core/servers/serverNames'
import { isStopping } from '@/core/servers/serverStates'
import { useActionsStore } from '@/core/stores/actions'
import { translate } from '@/core/texts/texts'
import { useRestartGrace } from './useRestartGrace'
import { useUpdateShutdown } from './useUpdateShutdown'

const LOCKED_RETRIES = 6
const LOCKED_PAUSE_MS = 5_000

/** In these a server does nothing that was asked of it any more. */
const SETTLED: (ServerState | undefined)[] = [
  ...(['server.created', 'server.running', 'server.stopped', 'server.exited', 'server.crashed'] as const),
]

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

export interface PowerOptions {
  agent: string
  server: string
  record: Readonly<Ref<ServerRecord>>
  refresh: () => Promise<void>
  /** Asks the operator, if need be, whether the server may start without the edits that aren't saved. */
  confirmStart: () => Promise<boolean>
}

/**
 * Starts, stops and kills a server. Stops and restarts belong to the page, which runs them to their end wherever the
 * operator goes; here they are only begun and shown.
 */
export function usePowerActions({ agent, server, record, refresh, confirmStart }: PowerOptions) {
  const actions = useActionsStore()

  const isStarting = ref(false)
  const isKilling = ref(false)
  const isCancelling = ref(false)
  /** The server was locked, and its start is tried again. */
  let isRetrying = false

  const action = computed(() => actions.actionFor(agent, server))
  const { isUpdateShutdown, updateSecondsLeft } = useUpdateShutdown(record)
  const { isAgentRestarting, graceSecondsLeft } = useRestartGrace(agent, server, record, action)

  /** What is being done with the server from this page. */
  const activity = computed(() => {
    if (action.value) return action.value.type === 'server.restart' ? 'restart' : 'stop'
    return isStarting.value ? 'start' : undefined
  })
  const secondsLeft = computed(() => action.value?.countdown ?? null)
  const isGoingDown = computed(() => isStopping(record.value) || isUpdateShutdown.value)
  const canCancel = computed(
    () =>
      isGoingDown.value &&
      record.value.internal_state?.cancellable === true &&
      isAgentVersionAtLeast(getConnection(agent)?.systemInfo?.agent?.version, '1.1.21'),
  )
  const isRestartPending = computed(() => activity.value === 'restart' || isAgentRestarting.value)
  const restartSecondsLeft = computed(() =>
    activity.value === 'restart' ? secondsLeft.value : graceSecondsLeft.value,
  )

  async function start() {
    if (activity.value || !(await confirmStart()) || activity.value) return
    isStarting.value = true
    if ((await tryStart(true)) === 'locked') await startLocked()
    isStarting.value = false
  }

  async function tryStart(isFirst: boolean) {
    const reply = await askPower(agent, 'server_start', server)
    if (reply.status === 'ok') {
      await refresh()
      notify({ type: 'info', text: translate('ServerViewBase.notifications.serverStartProgressing') })
      return 'started'
    }
    if (isFirst && reply.error === 'server-locked') return 'locked'
    notifyFailure('ServerViewBase.notifications.failedToStart', reply)
    return 'failed'
  }

  /** A process that was left behind holds the server. It goes on when the operator leaves: the start was asked for. */
  async function startLocked() {
    isRetrying = true
    await askAgent(agent, 'server_force_kill', { server }, 1_000)
    for (let attempt = 1; attempt <= LOCKED_RETRIES; attempt++) {
      await pause(LOCKED_PAUSE_MS)
      if ((await tryStart(false)) === 'started') break
    }
    isRetrying = false
  }

  const operation = () => ({
    agent,
    serverId: server,
    serverName: getServerDisplayName(record.value),
    shutdownSeconds: record.value.game?.notifications?.shutdown?.timer,
  })

  function stop() {
    if (!isUpdateShutdown.value && !activity.value) void actions.runServerStop(operation())
  }

  async function restart() {
    if (isUpdateShutdown.value || activity.value || !(await confirmStart()) || activity.value) return
    void actions.runServerRestart(operation())
  }

  /** Asks twice, since a game may have started a process of its own meanwhile. */
  async function kill() {
    isKilling.value = true
    actions.noteRestartKilled(agent, server)
    await askAgent(agent, 'server_force_kill', { server })
    await pause(1_000)
    const isStartedAgain = isStarting.value || record.value.state === 'server.start'
    if (!isStartedAgain) await askAgent(agent, 'server_force_kill', { server })
    await pause(2_000)
    isKilling.value = false
  }

  async function cancelShutdown() {
    if (isCancelling.value) return
    isCancelling.value = true
    const skip = isUpdateShutdown.value ? { force_update_skip: true } : {}
    const reply = await askAgent(agent, 'server_stop_cancel', { server, ...skip }, 30_000)
    isCancelling.value = false
    if (reply.status !== 'ok') return notifyFailure('ServerViewBase.notifications.failedToCancel', reply)

    if (!actions.cancelServerRestart(agent, server)) actions.finishRestartGrace(agent, server)
    notify({ type: 'info', text: translate('ServerViewBase.notifications.shutdownCancelled') })
  }

  watch(
    () => record.value.state,
    state => actions.noteServerState(agent, server, state),
  )
  // The record can tell the end of a start or kill before the agent answers.
  watch([() => record.value.state, () => record.value.internal_state?.busy], ([state, isBusy]) => {
    if (action.value || isBusy || !SETTLED.includes(state)) return
    isKilling.value = false
    if (!isRetrying) isStarting.value = false
  })

  return {
    ...{ activity, secondsLeft, isGoingDown, isUpdateShutdown, updateSecondsLeft },
    ...{ isRestartPending, restartSecondsLeft, canCancel, isKilling, isCancelling },
    ...{ start, stop, restart, kill, cancelShutdown },
  }
}
