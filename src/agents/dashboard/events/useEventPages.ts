import { computed, reactive, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useRepeats } from '@/core/asking/useRepeats'
import type { AgentEvent } from '@/core/protocol/agentUpkeep'
import { translate } from '@/core/texts/texts'

/** Where a page begins. Only the agent understands it. */
type Cursor = string | number

const noFilters = () => ({ search: '', source: '', code: '', levels: [] as string[] })

/**
 * The event log of an agent, page by page. The agent only tells the way to the next page, so the way back is
 * remembered here.
 */
export function useEventPages(agent: string) {
  /** As typed and ticked. They count once they are applied. */
  const filters = reactive(noFilters())
  let applied = noFilters()
  const pageSize = ref(20)

  const events = shallowRef<AgentEvent[]>([])
  const totalCount = ref(0)
  const loadError = ref<string>()
  const loading = ref(false)
  /** The first page has come, or failed to. */
  const ready = ref(false)

  const repeats = useRepeats()

  /** Of the pages before the current one; the first page has none. */
  const cursorBackStack = shallowRef<(Cursor | undefined)[]>([])
  let sentFrom: Cursor | undefined
  const lastPageTo = shallowRef<Cursor>()

  const hasPrevious = computed(() => cursorBackStack.value.length > 0)
  const hasNext = computed(() => events.value.length >= pageSize.value && lastPageTo.value !== undefined)

  const buildParameters = (from?: Cursor) => ({
    count: pageSize.value,
    ...(applied.search && { search: applied.search }),
    ...(applied.levels.length && { level: applied.levels }),
    ...(applied.source && { source: applied.source }),
    ...(applied.code && { code: applied.code }),
    ...(from !== undefined && { from }),
  })

  async function fetchPage(from?: Cursor) {
    repeats.stop()
    loading.value = true
    const reply = await askAgent(agent, 'query_agent_events', buildParameters(from))
    repeats.noteReply(reply, () => fetchPage(from))
    loading.value = false
    ready.value = true

    sentFrom = from
    const found = reply.status === 'ok' ? (reply.parameters ?? {}) : undefined
    events.value = Array.isArray(found?.events) ? found.events : []
    totalCount.value = found?.data?.total_count ?? events.value.length
    const to = found?.data?.to
    lastPageTo.value = to === null || to === '' ? undefined : to
    loadError.value = undefined
    if (found) return
    const reason = reply.status === 'error' ? reasonOf(reply) : ''
    loadError.value = `${translate('AgentEventLog.error.loadFailed')} ${reason}`
  }

  /** Nothing else begins while a page loads: its cursor isn't known yet. */
  const unlessLoading = (act: () => unknown) => () => {
    if (!loading.value) act()
  }

  function loadFirstPage() {
    cursorBackStack.value = []
    void fetchPage()
  }

  function applyFilters() {
    applied = {
      search: filters.search.trim(),
      source: filters.source.trim(),
      code: filters.code.trim(),
      levels: [...filters.levels],
    }
    loadFirstPage()
  }

  void fetchPage()

  return {
    filters,
    pageSize,
    events,
    totalCount,
    loadError,
    loading,
    ready,
    page: computed(() => cursorBackStack.value.length + 1),
    hasPrevious,
    hasNext,
    reloadFirstPage: unlessLoading(loadFirstPage),
    applyFilters: unlessLoading(applyFilters),
    clearFilters: unlessLoading(() => {
      Object.assign(filters, noFilters())
      applyFilters()
    }),
    nextPage: unlessLoading(() => {
      if (!hasNext.value) return
      cursorBackStack.value = [...cursorBackStack.value, sentFrom]
      void fetchPage(lastPageTo.value)
    }),
    prevPage: unlessLoading(() => {
      if (!hasPrevious.value) return
      const cursor = cursorBackStack.value.at(-1)
      cursorBackStack.value = cursorBackStack.value.slice(0, -1)
      void fetchPage(cursor)
    }),
  }
}
