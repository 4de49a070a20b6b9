import { computed, shallowRef, watch } from 'vue'
import { getConnection } from '@/core/connections/registry'
import type { AgentHealth } from '@/core/protocol/host'
import { useAgentMessages } from '@/core/asking/useAgentMessages'

/** The figures of a host, as far as they are known, and what the host is. */
export function useHostHealth(agent: string) {
  const health = shallowRef<AgentHealth | undefined>(getConnection(agent)?.systemHealth)

  function take({ agent, system }: AgentHealth) {
    if (system) health.value = { agent, system }
  }
  // Agents push only now and then; the page asks steadily.
  useAgentMessages(agent, 'agent_health', take)
  useAgentMessages(agent, 'request_agent_health', take)
  // They go with a lost connection and are there again after the next sign-in.
  watch(
    () => getConnection(agent)?.isAuthenticated,
    () => (health.value = getConnection(agent)?.systemHealth),
  )

  return {
    figures: computed(() => health.value?.system),
    /** Whoever waits for figures or for the host's size won't get them. */
    isForbidden: computed(() => {
      const { isHostHidden, isHealthHidden } = getConnection(agent) ?? {}
      return health.value ? isHostHidden : isHealthHidden
    }),
    host: computed(() => getConnection(agent)?.systemInfo),
  }
}
