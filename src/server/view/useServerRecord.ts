/*
 * Holds a server's record, beginning with the one the caller already has. A poll replaces it
 * whole, and metrics events are merged over it in between. Reaching the running state renews the
 * topic.
 */
import { shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { ServerRecord } from '@/core/protocol/servers'
import { useLatest } from '@/core/asking/useLatest'
import { usePolling } from '@/core/asking/usePolling'
import { renewTopic, useTopic } from '@/core/asking/useTopic'

const RELOAD_MS = 5_000

/** What the agent reports about the server, kept up to date. An answer without a record leaves the last one in place. */
export function useServerRecord(agent: string, server: string, known: ServerRecord) {
  const record = shallowRef(known)
  const ask = useLatest()

  async function refresh() {
    const isLatest = ask()
    const reply = await askAgent(agent, 'server', { server })
    // Drops a reply that a newer request has overtaken, so older data can't return.
    if (!isLatest()) return
    if (reply.status === 'ok' && reply.server) record.value = reply.server
    else console.warn('Failed to refresh server:', reply.status === 'ok' ? 'no record' : reply.error)
  }

  usePolling(refresh, RELOAD_MS)
  useTopic(agent, server, ({ event, data }) => {
    // The merge is shallow: a nested object in the event replaces the old one entirely. The new
    // object is needed because a shallowRef doesn't notice changes inside its value.
    if (event === 'server.metrics') record.value = { ...record.value, ...(data as ServerRecord) }
  })
  watch(
    () => record.value.state,
    state => {
      if (state === 'server.running') void renewTopic(agent, server)
    },
  )

  return { record, refresh }
}
