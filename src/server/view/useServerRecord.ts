import { shallowRef } from 'vue'
import { askAgent } from '@/core/askAgent'
import type { ServerRecord } from '@/core/protocol/servers'
import { useLatest } from '@/core/useLatest'

/** What the agent reports about the server. An answer without a record leaves the last one in place. */
export function useServerRecord(agent: string, server: string, known: ServerRecord) {
  const record = shallowRef(known)
  const ask = useLatest()

  async function refresh() {
    const isLatest = ask()
    const reply = await askAgent(agent, 'server', { server })
    if (!isLatest()) return
    if (reply.status === 'ok' && reply.server) record.value = reply.server
    else console.warn('Failed to refresh server:', reply.status === 'ok' ? 'no record' : reply.error)
  }

  return { record, refresh }
}
