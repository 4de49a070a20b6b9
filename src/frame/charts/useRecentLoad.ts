import { ref, shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { usePolling } from '@/core/asking/usePolling'
import { useTopic } from '@/core/asking/useTopic'
import { isSignedIn } from '@/core/connections/registry'
import type { MetricsSample } from '@/core/protocol/serverFigures'
import { hasFeature } from '@/core/titles/titles'
import { findMeasures, generateChartData, timeOf, withSample, type ServerLoad } from './serverLoad'

const HOUR_S = 3_600
const ASK_AGAIN_MS = 30_000

/**
 * The load of a server in the last hour, which grows with every sample that its agent sends, up to `kept` points. A
 * history that the agent didn't tell is asked for again, and so is what it measured while the connection was lost.
 */
export function useRecentLoad(agent: string, server: string, title: string | undefined, kept = HOUR_S) {
  const load = shallowRef<ServerLoad>()
  const hasFailed = ref(false)
  const playersMax = ref(0)
  let measures: ReturnType<typeof findMeasures> = []
  let latest = 0

  function show(samples: readonly MetricsSample[]) {
    measures = findMeasures(samples, hasFeature(title, 'pellmarkMetrics'))
    samples.forEach(notePlayersMax)
    latest = samples.length > 0 ? timeOf(samples.at(-1)!) : 0
    load.value = generateChartData(measures, samples)
  }

  function notePlayersMax({ a2s }: MetricsSample) {
    playersMax.value = Math.max(playersMax.value, Number(a2s?.players_max ?? 0))
  }

  function grow(sample: MetricsSample) {
    // The history and the first live samples can overlap.
    if (!load.value || !(timeOf(sample) > latest)) return
    if (load.value.labels!.length === 0) return show([sample])
    latest = timeOf(sample)
    notePlayersMax(sample)
    load.value = withSample(load.value, measures, sample, kept)
  }

  let isComplete = false
  watch(
    () => isSignedIn(agent),
    () => (isComplete = false),
  )
  usePolling(async gone => {
    if (isComplete) return
    const since = Math.floor(Date.now() / 1_000) - HOUR_S
    const reply = await askAgent(agent, 'server_metrics', { server, up_to_timestamp: since })
    if (gone.aborted) return
    hasFailed.value = reply.status === 'error'
    if (reply.status === 'error') return
    isComplete = true
    const samples = reply.parameters?.metrics ?? []
    if (samples.length || !load.value) show(samples) // an agent that was restarted may have forgotten all
  }, ASK_AGAIN_MS)
  useTopic(agent, server, 'server.metrics', sample => grow({ date: Date.now() / 1_000, ...sample }))

  return { load, hasFailed, playersMax }
}
