import { computed, ref, watch, type Ref } from 'vue'
import type { ServerRecord, ServerState } from '@/core/protocol/servers'
import { isStopping } from '@/core/servers/serverStates'
import { useActionsStore, type ServerAction } from '@/core/stores/actions'
import { useCountdown } from '@/core/values/useNow'

/** For servers without a grace period of their own. */
const SHORT_GRACE_SECONDS = 3

const DOWN: (ServerState | undefined)[] = ['server.stopped', 'server.created']
const ON_THE_WAY: (ServerState | undefined)[] = ['server.stopping', 'server.start', ...DOWN]
const BACK_OR_GONE: (ServerState | undefined)[] = [
  ...(['server.start', 'server.crashed', 'server.exited', 'server.removed'] as const),
]

/** The pause between the end of a restarting server and its next start. */
export function useRestartGrace(
  agent: string,
  server: string,
  record: Readonly<Ref<ServerRecord>>,
  action: Readonly<Ref<ServerAction | undefined>>,
) {
  const actions = useActionsStore()

  /** Somebody else, or the agent itself, restarts the server. */
  const isAgentRestarting = computed(
    () => record.value.state === 'server.stopped' && isRestarting(record.value),
  )

  const isCountedByAction = computed(
    () => action.value?.type === 'server.restart' && action.value.phase !== 'starting',
  )
  const graceEnd = ref<number>()
  const secondsLeft = useCountdown(graceEnd)
  watch(
    () => isAgentRestarting.value && !isCountedByAction.value,
    isOurs => (graceEnd.value = isOurs ? Date.now() + graceSeconds(record.value) * 1000 : undefined),
    { immediate: true },
  )

  /** The agent was seen at the restart that the action waits for; a view that opens meanwhile sees how far it is. */
  let hasBegun = action.value?.phase === 'grace'
  watch(
    [record, () => action.value?.phase],
    () => {
      if (action.value?.type !== 'server.restart' || action.value.phase !== 'grace') {
        hasBegun = false
        return
      }
      const { state } = record.value
      hasBegun ||= ON_THE_WAY.includes(state) || isStopping(record.value)
      // A restart that was called off leaves the server running as well.
      const isBack = state === 'server.running' && hasBegun && !isStopping(record.value)
      const isGivenUp = DOWN.includes(state) && !isRestarting(record.value)
      if (isBack || isGivenUp || BACK_OR_GONE.includes(state)) actions.finishRestartGrace(agent, server)
    },
    { immediate: true },
  )

  return { isAgentRestarting, graceSecondsLeft: computed(() => secondsLeft.value || null) }
}

const isRestarting = ({ internal_state }: ServerRecord) =>
  internal_state?.busy === true && internal_state.action === 'server_restart'

function graceSeconds({ process }: ServerRecord) {
  const seconds = Math.ceil(Number(process?.grace_period))
  return seconds > 0 ? seconds : SHORT_GRACE_SECONDS
}
