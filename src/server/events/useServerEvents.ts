import { ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import { useTopic } from '@/core/asking/useTopic'
import { usePages } from '@/frame/widgets/usePages'

/** What happened to a server. The agent tells all of it at once, in the order to be shown; pages are cut here. */
export function useServerEvents(agent: string, server: string) {
  const pageSize = ref(20)
  const {
    content: events,
    failure,
    isLoading,
    load,
  } = useLoad(
    () => askAgent(agent, 'query_server_events', { server }),
    reply => reply.parameters?.events ?? [],
  )
  const pages = usePages(() => events.value, pageSize)

  function refresh() {
    pages.open(1)
    void load()
  }

  refresh()
  useTopic(agent, server, 'recorded', refresh)

  return { events, failure, isLoading, pageSize, pages, refresh }
}
