/*
 * Fetches a server's record and then the features of its title, and publishes both in one step, so
 * a view never holds a record without an answer about features. The connection's sign-in starts
 * the load. A reply without a record leaves the result undefined, and the next sign-in tries
 * again.
 */
import { shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import type { ServerRecord } from '@/core/protocol/servers'
import type { TitleFeatures } from '@/core/protocol/titles'
import { useLatest } from '@/core/asking/useLatest'

const FEATURES_TIMEOUT_MS = 500

export interface LoadedServer {
  record: ServerRecord
  /** False when the agent didn't say in time. */
  features: TitleFeatures | false
}

/** What a server's view can't do without. It is asked for once the agent is signed in. */
export function useFirstLoad(agent: string, server: string) {
  const loaded = shallowRef<LoadedServer>()
  const ask = useLatest()

  async function load() {
    const isLatest = ask()
    const reply = await askAgent(agent, 'server', { server })
    if (!isLatest()) return
    const record = reply.status === 'ok' ? reply.server : undefined
    if (!record) return console.warn('Server data not available:', reply.status === 'ok' ? '' : reply.error)

    const features = await loadFeatures(agent, record.title)
    // Checked a second time, since a newer load may have begun while the features were awaited.
    if (isLatest()) loaded.value = { record, features }
  }

  watch(
    () => getConnection(agent)?.isAuthenticated,
    isReady => {
      // Signing in again starts no further load once there is a result.
      if (isReady && !loaded.value) void load()
    },
    { immediate: true },
  )

  return loaded
}

async function loadFeatures(agent: string, title = '') {
  const reply = await askAgent(agent, 'title_features', { title }, FEATURES_TIMEOUT_MS)
  return reply.status === 'ok' && reply.parameters?.features ? reply.parameters.features : false
}
