import { computed, effectScope, shallowReactive, shallowRef, watch } from 'vue'
import { keyOfServer } from '@/core/servers/keyOfServer'
import type { LiveServer } from '@/core/servers/liveServers'
import { getFeatureConfig } from '@/core/titles/titles'
import { useLatest } from '@/core/asking/useLatest'
import { useNow } from '@/core/values/useNow'
import { usePolling } from '@/core/asking/usePolling'
import { useBackgroundReader } from '@/viewers'
import { findCrashFile, readCrashFile, type Crash } from './crashFile'
import { seemsStuck } from './liveness'

const LOOK_MS = 5_000
const USUAL_SEARCH_MS = 30_000

/** When a view has seen its server start, by `keyOfServer`: an operator may leave it meanwhile and come back. */
const startsSeen = shallowReactive(new Map<string, number>())

/** Whether a running server came up, and what is found about it if it didn't. */
export function useLiveness(live: LiveServer) {
  const { agent, server } = live
  const now = useNow(LOOK_MS)
  const record = computed(() => live.record!)
  const key = keyOfServer(agent, server)
  const isStuck = computed(() => seemsStuck(record.value, live.hasFigures, now.value, startsSeen.get(key)))
  /** A game that answers hasn't crashed, and its files can be long. */
  const isSearched = computed(
    () => isStuck.value && live.meta.status !== true && (live.wasAsked || live.isMute),
  )
  const crash = shallowRef<Crash>()
  const ask = useLatest()
  const readInBackground = useBackgroundReader()

  /** Looks for a crash file until there is one, also if that can't be read. */
  function search() {
    const detection = getFeatureConfig(record.value.title, 'crashDetection')
    const searching = effectScope(true)
    if (!detection?.enabled || crash.value) return searching

    searching.run(() =>
      usePolling(async gone => {
        const file = await findCrashFile(agent, server)
        if (!file || gone.aborted) return
        searching.stop()
        const isLatest = ask()
        const found = await readCrashFile(agent, server, file, readInBackground, detection.contentClassifiers)
        if (isLatest()) crash.value = found
      }, detection.pollInterval ?? USUAL_SEARCH_MS),
    )
    return searching
  }

  watch(
    isSearched,
    (isOn, _, onCleanup) => {
      if (!isOn) return
      const searching = search()
      onCleanup(() => searching.stop())
    },
    { immediate: true },
  )
  watch(
    () => record.value.state === 'server.running',
    isRunning => {
      if (isRunning) {
        startsSeen.set(key, Date.now())
        return
      }
      ask() // what is still being read concerns the run that is over
      crash.value = undefined
    },
  )

  return { isStuck, crash }
}
