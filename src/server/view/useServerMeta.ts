/*
 * Keeps one value up to date from two sources: queries that the agent puts to the game, and the
 * figures in the agent's metrics events. A poll repeats the query while the status isn't true, and
 * a change to running starts it at once. When the server leaves that state, the value falls back
 * to unknown, except for the game version.
 */
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { ServerRecord } from '@/core/protocol/servers'
import type { TitleFeatures } from '@/core/protocol/titles'
import { usePolling } from '@/core/asking/usePolling'
import { useTopic } from '@/core/asking/useTopic'
import { isFeatureAvailable } from '../availableFeatures'
import { metaFromFigures, metaFromQuery, unknownMeta } from './serverMeta'

const ASK_AGAIN_MS = 5_000
const ATTEMPTS = 5

/** Players, map and game version: the game is asked until it answers, then the agent's figures keep them fresh. */
export function useServerMeta(
  agent: string,
  server: string,
  record: Readonly<Ref<ServerRecord>>,
  features: TitleFeatures | false,
) {
  const meta = shallowRef(unknownMeta)
  /** During this run the agent itself has seen players' figures, so the game lives. */
  const hasFigures = ref(false)
  const canAsk = isFeatureAvailable(features, 'A2S') || isFeatureAvailable(features, 'Query')
  const isRunning = () => record.value.state === 'server.running'
  let isAsking = false
  let isGone = false

  async function ask() {
    // The poll and the watch both call this; the flag keeps their series of attempts from
    // overlapping.
    if (isAsking || !canAsk || !isRunning()) return
    isAsking = true
    for (let attempt = 1; attempt <= ATTEMPTS && isRunning() && !isGone; attempt++) {
      const reply = await askAgent(agent, 'server_a2s', { server, query: 'server_info' }, 5_000)
      // The server may have stopped during the wait, and a late answer must not overwrite the
      // reset value.
      if (!isRunning()) break
      if (reply.status === 'ok') {
        meta.value = metaFromQuery(reply.parameters?.response)
        break
      }
      // An expired query is repeated without the pause and leaves the status as it was.
      if (reply.error === 'expired') continue
      meta.value = { ...meta.value, status: false }
      // Further attempts are left to the poll, which goes on because the status is now false.
      if (reply.error === 'unsent') break
      await new Promise(done => setTimeout(done, 500))
    }
    isAsking = false
  }

  usePolling(() => meta.value.status !== true && ask(), ASK_AGAIN_MS)
  useTopic(agent, server, ({ event, data }) => {
    const figures = event === 'server.metrics' ? (data as ServerRecord | undefined)?.a2s : undefined
    if (typeof figures?.players !== 'number' || !isRunning()) return
    hasFigures.value = true
    meta.value = metaFromFigures(meta.value, figures)
  })
  watch(isRunning, isUp => {
    if (isUp) return void ask()
    hasFigures.value = false
    meta.value = { ...unknownMeta, gameVersion: meta.value.gameVersion }
  })
  onScopeDispose(() => (isGone = true))

  return { meta, hasFigures }
}
