import { computed, onScopeDispose, shallowReactive, toRef } from 'vue'
import type { Failure } from '@/core/protocol/envelope'
import type { FolderListing, listFolder } from '@/core/servers/listFolder'
import { useLatest } from '@/core/asking/useLatest'
import { newestRustLog } from './rustLogs'

const MAX_FAILURES = 5
const MAX_EMPTY_SEARCHES = 3
const FIRST_PAUSE_MS = 1_000
const BREAKER_MS = 30_000

/**
 * Finds the newest log of a Rust server. A listing that failed is asked for again after 1, 2, 4 and 8 seconds, as long
 * as somebody waits for it. Then the search rests until the operator asks for more; it also does after finding nothing
 * three times.
 */
export function useRustLogs(list: () => ReturnType<typeof listFolder>, isAwaited: () => boolean) {
  const state = shallowReactive({
    file: undefined as string | undefined,
    message: '',
    isRetrying: false,
    failures: 0,
    emptySearches: 0,
    /** When the circuit breaker opened, in milliseconds since 1970. */
    openedAt: undefined as number | undefined,
  })
  const isBreakerOpen = computed(() => state.openedAt !== undefined)
  const foundNothing = computed(() => state.emptySearches >= MAX_EMPTY_SEARCHES && !isBreakerOpen.value)
  const ask = useLatest()
  let nextRetry: ReturnType<typeof setTimeout> | undefined

  async function find() {
    const restMs = (state.openedAt ?? -Infinity) + BREAKER_MS - Date.now()
    if (restMs > 0) {
      state.message = `Circuit breaker open. Retrying in ${Math.ceil(restMs / 1_000)}s`
      return
    }
    if (isBreakerOpen.value) forgetFailures()
    cancelRetry()

    const isLatest = ask()
    state.isRetrying = state.failures > 0
    const listed = await list()
    if (!isLatest()) return
    state.isRetrying = false
    if (listed.status !== 'ok') return retryLater(listed)

    forgetFailures()
    state.file = newestIn(listed)
    state.emptySearches = state.file ? 0 : state.emptySearches + 1
  }

  /** While a log is there already, nobody waits for another one: a failure doesn't count. */
  async function findNewer() {
    const known = state.file
    const listed = await list()
    const newest = listed.status === 'ok' ? newestIn(listed) : undefined
    if (newest && state.file === known) state.file = newest
  }

  function retryLater(failure: Failure) {
    state.failures++
    if (state.failures === MAX_FAILURES) {
      state.openedAt = Date.now()
      state.message = `Max retries (${MAX_FAILURES}) exceeded. Circuit breaker activated.`
      console.error('Max retries exceeded for updateFileTree:', failure)
      return
    }
    const attempt = `${state.failures}/${MAX_FAILURES}`
    const pauseMs = FIRST_PAUSE_MS * 2 ** (state.failures - 1)
    state.message = `Request failed. Retry ${attempt} in ${pauseMs / 1_000}s...`
    console.warn(`updateFileTree failed (attempt ${attempt}), retrying in ${pauseMs}ms:`, failure)
    nextRetry = setTimeout(() => {
      nextRetry = undefined
      if (isAwaited()) void find()
    }, pauseMs)
  }

  function cancelRetry() {
    clearTimeout(nextRetry)
    nextRetry = undefined
  }

  function forgetFailures() {
    state.failures = 0
    state.openedAt = undefined
    state.message = ''
  }

  /** Gives the search its full patience again. */
  function reset() {
    ask() // an answer that is on its way doesn't count
    cancelRetry()
    forgetFailures()
    state.emptySearches = 0
    state.isRetrying = false
  }

  onScopeDispose(cancelRetry)

  return {
    state,
    isBreakerOpen,
    foundNothing,
    file: toRef(state, 'file'),
    find,
    findNewer,
    reset,
    forget() {
      reset()
      state.file = undefined
    },
    /** Nothing is asked of the agent then. A retry has its own time, too. */
    isResting: () =>
      isBreakerOpen.value ||
      foundNothing.value ||
      (!state.file && (nextRetry !== undefined || state.isRetrying)),
  }
}

function newestIn({ entries }: FolderListing) {
  const newest = newestRustLog(entries.map(({ name }) => name))
  return entries.find(({ name }) => name === newest)?.path
}
