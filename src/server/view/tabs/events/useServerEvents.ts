import { computed, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerEventRecord } from '@/core/protocol/serverFigures'
import { useLatest } from '@/core/asking/useLatest'
import { useTopic } from '@/core/asking/useTopic'

/** What happened to a server. The agent tells all of it at once, in the order to be shown; pages are cut here. */
export function useServerEvents(agent: string, server: string) {
  const allEvents = shallowRef<readonly ServerEventRecord[]>([])
  const failure = shallowRef<Failure>()
  const ready = ref(false)
  const loading = ref(false)
  const pageSize = ref(20)
  const currentPage = ref(1)
  const ask = useLatest()

  const totalCount = computed(() => allEvents.value.length)
  const totalPages = computed(() => Math.ceil(totalCount.value / pageSize.value))
  const events = computed(() => {
    const end = currentPage.value * pageSize.value
    return allEvents.value.slice(end - pageSize.value, end)
  })

  async function refreshEvents() {
    const isLatest = ask()
    currentPage.value = 1
    loading.value = true
    const reply = await askAgent(agent, 'query_server_events', { server })
    if (!isLatest()) return
    loading.value = false
    ready.value = true
    failure.value = reply.status === 'ok' ? undefined : reply
    if (failure.value) console.warn('Failed to load server events:', failure.value.error)
    allEvents.value = (reply.status === 'ok' && reply.parameters?.events) || []
  }

  void refreshEvents()
  // Recorded events arrive among figures and console lines; only they name themselves.
  useTopic(agent, server, ({ data }) => {
    if ((data as ServerEventRecord | undefined)?.event) void refreshEvents()
  })

  return { events, failure, ready, loading, pageSize, currentPage, totalCount, totalPages, refreshEvents }
}
