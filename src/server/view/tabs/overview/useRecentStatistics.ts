/*
 * Loads the last hour of a server's metrics once, then adds each newer sample that is pushed. The
 * first answer sets the measures and the latest time on which the live samples build. Samples that
 * come before it are dropped, and so are all later ones if it fails, since there is no load to add
 * to.
 */
import { ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { MetricsSample } from '@/core/protocol/serverFigures'
import { hasFeature } from '@/core/titles/titles'
import { useTopic } from '@/core/asking/useTopic'
import {
  findMeasures,
  generateChartData,
  timeOf,
  withSample,
  type ServerLoad,
} from '@/frame/charts/serverLoad'

const HOUR = 3_600

/** The load of a server in the last hour, which grows with every sample that its agent sends. */
export function useRecentStatistics(agent: string, server: string, title: string | undefined) {
  // A shallow ref reacts only to a new value, so the load is assigned anew for each sample.
  const load = shallowRef<ServerLoad>()
  const hasFailed = ref(false)
  const playersMax = ref(0)
  let measures: ReturnType<typeof findMeasures> = []
  let latest = 0

  async function getRecentStatistics() {
    const since = Math.floor(Date.now() / 1_000) - HOUR
    const reply = await askAgent(agent, 'server_metrics', { server, up_to_timestamp: since })
    const samples = reply.status === 'ok' ? reply.parameters?.metrics : undefined
    // An empty list is no failure: `latest` is then 0 and the chart starts with the first live
    // sample.
    if (!Array.isArray(samples)) return void (hasFailed.value = true)

    measures = findMeasures(samples, hasFeature(title, 'pellmarkMetrics'))
    samples.forEach(notePlayersMax)
    latest = samples.length > 0 ? timeOf(samples.at(-1)!) : 0
    load.value = generateChartData(measures, samples)
  }

  function notePlayersMax({ a2s }: MetricsSample) {
    // This only ever rises, so a limit that is lowered meanwhile doesn't show.
    playersMax.value = Math.max(playersMax.value, a2s?.players_max ?? 0)
  }

  function updateRecentStatistics(sample: MetricsSample) {
    // The history and the first live samples can overlap.
    if (!load.value || !(timeOf(sample) > latest)) return
    latest = timeOf(sample)
    notePlayersMax(sample)
    load.value = withSample(load.value, measures, sample)
  }

  void getRecentStatistics()
  useTopic(agent, server, 'server.metrics', updateRecentStatistics)

  return { load, hasFailed, playersMax }
}
