import { computed, shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import type { AgentHealth } from '@/core/protocol/host'
import { useAgentMessages } from '@/core/asking/useAgentMessages'

/** What the agent pushes, and its answers to the page's steady question. */
type HealthMessage = 'agent_health' | 'request_agent_health'

/** The figures of a host, as far as they are known, and what the host is. */
export function useHostHealth(agent: string, ...kinds: HealthMessage[]) {
  const health = shallowRef<AgentHealth | undefined>(getConnection(agent)?.systemHealth)

  function take({ agent, system }: AgentHealth) {
    if (system) health.value = { agent, system }
  }
  for (const kind of kinds) useAgentMessages(agent, kind, take)
  // They go with a lost connection and are there again after the next sign-in.
  watch(
    () => getConnection(agent)?.isAuthenticated,
    () => (health.value = getConnection(agent)?.systemHealth),
  )

  // Agents push only now and then. Until they do, their answer is the freshest that there is.
  if (kinds.includes('agent_health')) {
    void askAgent(agent, 'request_agent_health').then(reply => {
      if (reply.status === 'ok' && !health.value?.system) take(reply)
    })
  }

  return {
    figures: computed(() => health.value?.system),
    host: computed(() => getConnection(agent)?.systemInfo),
  }
}
