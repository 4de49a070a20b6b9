import { watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { systemInfoOf } from '@/core/connections/handshake'
import { getConnection } from '@/core/connections/registry'
import type { SystemInfo } from '@/core/protocol/host'
import { hostNameOf } from './agentTitle'

const TIMEOUT_MS = 5_000

/** Asks each agent once more for the name of its host if it didn't tell it at sign-in. */
export function useHostNames(agents: () => readonly string[]) {
  const asked = new Set<string>()
  watch(
    () => agents().filter(agent => getConnection(agent)?.isAuthenticated),
    ready => ready.forEach(agent => void complete(agent)),
    { immediate: true },
  )

  async function complete(agent: string) {
    if (asked.has(agent) || hostNameOf(getConnection(agent)!)) return
    asked.add(agent)
    const reply = await askAgent(agent, 'request_system_info', undefined, TIMEOUT_MS)
    const record = getConnection(agent)
    if (!record || reply.status !== 'ok' || !reply.system) return
    const news: SystemInfo = Object.fromEntries(
      Object.entries(systemInfoOf(reply)).filter(([, value]) => value),
    )
    record.systemInfo = { ...record.systemInfo, ...news }
  }
}
