import { computed, onScopeDispose, ref, watch } from 'vue'
import type { ServerRecord } from '../protocol/servers'
import { parseIso8601 } from '../values/timestamps'
import { formatStartTime, formatUptime, uptimeTickMs } from './uptime'

/** How long a running server has been up, and since when. */
export function useUptime(record: () => ServerRecord) {
  const now = ref(Date.now())
  const since = computed(() => parseIso8601(record().runtime_since))
  let timer: ReturnType<typeof setTimeout> | undefined

  function tick() {
    clearTimeout(timer)
    now.value = Date.now()
    timer = setTimeout(tick, uptimeTickMs(since.value, now.value))
  }

  // The ticks alone could leave the text an hour behind.
  watch(record, tick, { immediate: true })
  onScopeDispose(() => clearTimeout(timer))

  return {
    uptime: computed(() => (since.value === null ? '—' : formatUptime(since.value, now.value))),
    startTime: computed(() => (since.value === null ? '—' : formatStartTime(since.value, now.value))),
  }
}
