/*
 * Derives the displayed agent order from three sources: the live connections, the search text and
 * the saved positions. Saving a new order updates the positions, and the computed list follows
 * from them.
 */
import { computed, type Ref } from 'vue'
import { placeAgents, positionsIn, sortAgents, useAgentPositions } from '@/core/connections/agentOrder'
import { titleOf, websocketStore, type AgentConnection } from '@/core/connections/registry'
import { changeSavedConnections } from '@/core/connections/savedConnections'
import { notify } from '@/core/notifications/notificationService'

/** The agents in the operator's own order, which lies in the saved list. */
export function useAgentOrder(searchQuery: Readonly<Ref<string>>) {
  const { positions, loadAgentHierarchy } = useAgentPositions()

  // Before the first load the positions are undefined; an empty map stands in, so the agents can
  // be listed meanwhile.
  const sortedAgents = computed(() =>
    sortAgents(websocketStore.connections.values(), searchQuery.value, positions.value ?? new Map()),
  )

  async function saveAgentOrder(order: AgentConnection[], { item }: { item: AgentConnection }) {
    try {
      const names = order.map(({ name }) => name)
      // The positions are replaced only after the save resolved, so a failed save keeps the former
      // order on screen. The false answer tells the caller about it.
      positions.value = positionsIn(await changeSavedConnections(saved => placeAgents(saved, names)))
    } catch (cause) {
      console.error('Failed to save agent order:', cause)
      const text = 'Could not save agent order. Changes may be lost.'
      notify({ type: 'error', title: 'Order save failed', text })
      return false
    }
    notify({
      type: 'success',
      title: 'Agent order updated',
      text: `Moved ${titleOf(item)} to new position`,
    })
    return true
  }

  return {
    sortedAgents,
    /** False until the saved list was read for the first time. */
    isListKnown: computed(() => positions.value !== undefined),
    loadAgentHierarchy,
    saveAgentOrder,
  }
}
