import { computed, ref, watch } from 'vue'
import { agentIsAtLeast } from '../access/permissions'
import { isBeingRestored } from '../servers/backupWork'
import type { LiveServer } from '../servers/liveServers'
import { getServerDisplayName } from '../servers/serverNames'
import { isStopping } from '../servers/serverStates'
import { useActionsStore } from './actions'
import type { ServerOperation } from './powerRuns'
import { useCountdown } from '../values/useNow'
import { powerButtons } from './powerButtons'
import { graceSeconds, isAwaitingRestart } from './restart'
import { isUpdateShutdown, updateEnd, updateSchedule } from './updateShutdown'

const CANCEL_SINCE = '1.1.21'

/**
 * What is being done with a server, by whomever, and the buttons that this leaves. What they do runs through the
 * `actions` store, so that it goes on when the operator leaves.
 */
export function useServerPower(live: LiveServer, may: (permission: string) => boolean) {
  const { agent, server } = live
  const actions = useActionsStore()

  const action = computed(() => actions.actionFor(agent, server))
  const activity = computed(
    () => action.value?.type.replace('server.', '') as 'start' | 'stop' | 'restart' | undefined,
  )
  const isForUpdate = computed(() => isUpdateShutdown(live.record ?? {}))

  /** The end of a countdown that this page hasn't begun: before an update, or before a server's next start. */
  const othersEnd = ref<number>()
  const othersSecondsLeft = useCountdown(othersEnd)
  const schedule = computed(() => {
    const { seconds, startedAt } = updateSchedule(live.record ?? {}) ?? {}
    return seconds === undefined ? '' : `${live.record?.internal_state?.action} ${seconds} ${startedAt ?? ''}`
  })
  const isInGrace = computed(() => isAwaitingRestart(live.record) && action.value?.type !== 'server.restart')
  watch(
    [schedule, isInGrace],
    () => {
      const update = updateSchedule(live.record ?? {})
      if (update) othersEnd.value = updateEnd(update, Date.now())
      else othersEnd.value = isInGrace.value ? Date.now() + graceSeconds(live.record!) * 1000 : undefined
    },
    { immediate: true },
  )

  const buttons = computed(() => {
    const { record = {} } = live
    const isSeenGoingDown = isStopping(record) || isForUpdate.value
    // The agent tells what it has begun only a moment later.
    const isJustAsked = !isSeenGoingDown && action.value?.phase === 'stopping'
    const isCancellable = isJustAsked
      ? action.value?.countdown !== undefined
      : isSeenGoingDown && record.internal_state?.cancellable === true
    return powerButtons({
      state: record.state,
      activity: activity.value,
      secondsLeft: action.value?.countdown ?? (othersSecondsLeft.value || null),
      isGoingDown: isSeenGoingDown || isJustAsked,
      canCancel: isCancellable && agentIsAtLeast(CANCEL_SINCE, agent),
      isUpdateShutdown: isForUpdate.value,
      isAwaitingRestart: isAwaitingRestart(record),
      isBeingRestored: isBeingRestored(agent, server),
      isKilling: actions.isKilling(agent, server),
      isCancelling: actions.isCancelling(agent, server),
      mayStart: may('server.start'),
      mayStop: may('server.stop'),
    })
  })

  const operation = (): ServerOperation => ({
    agent,
    serverId: server,
    serverName: getServerDisplayName(live.record),
    shutdownSeconds: live.record?.game?.notifications?.shutdown?.timer,
  })

  return {
    activity,
    isForUpdate,
    buttons,
    operation,
    cancelShutdown: () => actions.cancelShutdown(agent, server, isForUpdate.value),
  }
}
