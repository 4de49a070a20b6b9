import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import { useTopic } from '@/core/asking/useTopic'

/** What happened to a server. The agent tells all of it at once, in the order to be shown; pages are cut here. */
export function useServerEvents(agent: string, server: string) {
  const pageSize = ref(20)
  const currentPage = ref(1)

  const { content, failure, isLoading, load } = useLoad(
    () => askAgent(agent, 'query_server_events', { server }),
    reply => reply.parameters?.events ?? [],
  )
  const totalCount = computed(() => content.value?.length ?? 0)
  const totalPages = computed(() => Math.ceil(totalCount.value / pageSize.value))
  const events = computed(() => {
    const end = currentPage.value * pageSize.value
    return content.value?.slice(end - pageSize.value, end)
  })

  function refreshEvents() {
    currentPage.value = 1
    void load()
  }

  refreshEvents()
  useTopic(agent, server, 'recorded', refreshEvents)

  return { events, failure, isLoading, pageSize, currentPage, totalCount, totalPages, refreshEvents }
}
