import { computed, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import type { Failure } from '@/core/protocol/envelope'
import { mergeSamples, type TimedSample } from './samples'

const METRICS_BATCH_SIZE = 10_000
const INITIAL_WINDOW_MS = 24 * 60 * 60 * 1_000

interface Stretch {
  min: number
  max: number
}

/** What the agent has kept of a server's load, as far as it was asked for. */
export function useMetricsHistory(agent: string, server: string) {
  /** In order of time; undefined until the first answer. */
  const samples = shallowRef<readonly TimedSample[]>()
  /** There is nothing older. */
  const allDataLoaded = ref(false)
  let oldestId = Infinity
  let newestId = 0

  const range = computed(() => ({
    min: samples.value?.[0]?.timestamp,
    max: samples.value?.at(-1)?.timestamp,
  }))

  /** The newest samples, or those up to an id. */
  async function fetch(from?: number) {
    const parameters = { server, count: METRICS_BATCH_SIZE, ...(from !== undefined && { from }) }
    const reply = await askAgent(agent, 'query_server_metrics', parameters, 30_000)
    return reply.status === 'ok' ? { status: 'ok' as const, found: reply.parameters?.metrics ?? [] } : reply
  }

  function add(found: Parameters<typeof mergeSamples>[1]) {
    for (const { id } of found) {
      if (id === undefined) continue
      oldestId = Math.min(oldestId, id)
      newestId = Math.max(newestId, id)
    }
    samples.value = mergeSamples(samples.value ?? [], found)
  }

  /** Goes back batch by batch until the samples reach a time. Answers why it couldn't. */
  async function loadBackTo(target: () => number, batches: number): Promise<Failure | undefined> {
    for (let batch = 0; batch < batches && !allDataLoaded.value; batch++) {
      const before = oldestId
      const isFirst = !samples.value?.length
      if (!isFirst && (range.value.min! <= target() || before === Infinity)) return undefined
      if (!isFirst && before <= 1) {
        allDataLoaded.value = true
        return undefined
      }
      const reply = await fetch(isFirst ? undefined : before - 1)
      if (reply.status !== 'ok') return reply
      add(reply.found)
      if (reply.found.length < METRICS_BATCH_SIZE) allDataLoaded.value = true
      else if (oldestId >= before) return undefined // it would go round in circles
    }
    return undefined
  }

  /** The last day, or what a stretch of time lacks at its ends. */
  const { failure, isLoading, load } = useLoad(
    async (stretch?: Stretch) => {
      const failed = stretch
        ? (lacksOlder(stretch) && (await loadBackTo(() => stretch.min, 50))) ||
          (lacksNewer(stretch) && (await loadNewer()))
        : await loadBackTo(() => range.value.max! - INITIAL_WINDOW_MS, 11) // the newest batch and ten more
      return failed || { status: 'ok' as const }
    },
    (_reply, _stretch?: Stretch) => true,
  )
  const lacksOlder = ({ min }: Stretch) => min < range.value.min! && !allDataLoaded.value
  const lacksNewer = ({ max }: Stretch) => max > range.value.max!

  async function loadNewer() {
    const reply = await fetch()
    if (reply.status !== 'ok') return reply
    const found = reply.found.filter(({ id = 0 }) => id > newestId)
    if (found.length) add(found)
    return undefined
  }

  async function cover(stretch: Stretch) {
    if (isLoading.value || !samples.value?.length) return
    if (lacksOlder(stretch) || lacksNewer(stretch)) await load(stretch)
  }

  void load()
  return { samples, failure, range, isLoadingMore: isLoading, load: () => load(), cover }
}

/** The last day of what is there. */
export const lastDay = ({ min = 0, max = 0 }: { min?: number; max?: number }) => ({
  min: Math.max(min, max - INITIAL_WINDOW_MS),
  max,
})
