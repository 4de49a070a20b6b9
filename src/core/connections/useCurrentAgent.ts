import { computed } from 'vue'
import { getConnection } from './registry'
import { useManagerStore } from '../stores/manager'

/** The agent whose screens are open, as the frame around them shows it. */
export function useCurrentAgent() {
  const manager = useManagerStore()
  const connection = computed(() => (manager.agent ? getConnection(manager.agent) : undefined))

  return {
    label: computed(() => manager.agent),
    /** None for an agent that was removed. */
    connection,
    /** Connected and signed in. */
    isReady: computed(() => !!connection.value?.isConnected && connection.value.isAuthenticated),
    name: computed(() => connection.value?.displayName || manager.agent || ''),
  }
}
