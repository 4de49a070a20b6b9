import { watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import { hostNameOf } from './agentTitle'

const TIMEOUT_MS = 5_000

/** Asks each agent once more for the name of its host if it didn't tell it at sign-in. */
export function useHostNames(agents: () => readonly string[]) {
  const asked = new Set<string>()
  watch(
    () => agents().filter(agent => getConnection(agent)?.isAuthenticated),
    ready => ready.forEach(complete),
    { immediate: true },
  )

  /** The answer completes what is known of the host for the whole page. */
  function complete(agent: string) {
    if (asked.has(agent) || hostNameOf(getConnection(agent)!)) return
    asked.add(agent)
    void askAgent(agent, 'request_system_info', undefined, TIMEOUT_MS)
  }
}
