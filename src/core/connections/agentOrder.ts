import { shallowRef, watch } from 'vue'
import { titleOf, websocketStore, type AgentConnection } from './registry'
import { loadConnections, savedListWrites, type SavedConnection } from './savedConnections'

/** Places in the list by agent label; 0 is the first. */
type AgentPositions = ReadonlyMap<string, number>

const LAST = 999_999

export const positionsIn = (saved: readonly SavedConnection[]): AgentPositions =>
  new Map(saved.map(({ name, hierarchy }) => [name, hierarchy]))

/** The agents that a search finds, in the operator's order. */
export function sortAgents(
  connections: Iterable<AgentConnection>,
  search: string,
  positions: AgentPositions,
): AgentConnection[] {
  const placeOf = ({ name }: AgentConnection) => positions.get(name) ?? LAST
  return [...connections]
    .filter(connection => isFound(connection, search))
    .sort((one, other) => placeOf(one) - placeOf(other) || titleOf(one).localeCompare(titleOf(other)))
}

function isFound(connection: AgentConnection, search: string) {
  const { name, displayName, hostname, ip_addr, systemInfo } = connection
  if (!search.trim()) return true
  const wanted = search.toLowerCase()
  return (
    [name, displayName, hostname, systemInfo?.system?.hostname].some(text =>
      text?.toLowerCase().includes(wanted),
    ) || ip_addr?.includes(wanted) === true
  )
}

/** Gives the named agents the first places, in this order. All others keep theirs. */
export function placeAgents(saved: readonly SavedConnection[], order: readonly string[]): SavedConnection[] {
  return saved.map(entry => {
    const place = order.indexOf(entry.name)
    return { ...entry, hierarchy: place >= 0 ? place : (entry.hierarchy ?? LAST) }
  })
}

/** The places that the operator gave the agents; none until the saved list was read for the first time. */
export function useAgentPositions() {
  const positions = shallowRef<AgentPositions>()

  async function loadAgentHierarchy() {
    try {
      positions.value = positionsIn(await loadConnections())
    } catch {
      // reported where the list is read
    }
  }
  watch([() => websocketStore.connections, savedListWrites], loadAgentHierarchy, { immediate: true })

  return { positions, loadAgentHierarchy }
}
