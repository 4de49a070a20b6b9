import { computed, ref, watch, type Ref } from 'vue'
import type { ServerRecord } from '@/core/protocol/servers'
import { useNow } from '@/core/values/useNow'
import { isUpdateShutdown, secondsLeft, updateSchedule } from './updateShutdown'

const unixSeconds = (ms: number) => Math.floor(ms / 1000)

/** The agent's own shutdown before an update, and the seconds until then, or null. */
export function useUpdateShutdown(record: Readonly<Ref<ServerRecord>>) {
  const now = useNow(1_000)
  const schedule = computed(() => updateSchedule(record.value))

  // An agent that doesn't say when it began is taken to have begun when it was first seen at it.
  const firstSeen = ref(0)
  watch(
    () => schedule.value && !schedule.value.startedAt && record.value.internal_state?.action,
    () => (firstSeen.value = unixSeconds(Date.now())),
    { immediate: true, flush: 'sync' },
  )

  return {
    isUpdateShutdown: computed(() => isUpdateShutdown(record.value)),
    updateSecondsLeft: computed(() => {
      if (!schedule.value) return null
      const { seconds, startedAt = firstSeen.value } = schedule.value
      return secondsLeft(seconds, startedAt, unixSeconds(now.value))
    }),
  }
}
