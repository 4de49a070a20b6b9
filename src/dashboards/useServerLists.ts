import { computed, effectScope, onScopeDispose, shallowReactive, watch, type EffectScope } from 'vue'
import { useLatest } from '@/core/asking/useLatest'
import { usePolling } from '@/core/asking/usePolling'
import { getConnection } from '@/core/connections/registry'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { listServers } from '@/core/servers/listServers'
import { holdServer } from '@/core/servers/liveServers'
import { useActionsStore } from '@/core/power/actions'

const RELOAD_MS = 30_000
const LET_GO_EVERY_MS = 10

/** One server of a dashboard. How it is doing stands in its `LiveServer`. */
export interface ListedServer {
  agent: string
  server: string
  title?: string
}

/** What is known of an agent's servers. */
interface AgentList {
  /** None before the first good answer. */
  servers?: readonly ListedServer[]
  /** Why the last question had no answer. */
  failure?: Failure
  isLoading: boolean
  load: () => Promise<void>
  life: EffectScope
}

/**
 * The servers of some agents, each agent's as soon as it is signed in, and from then on kept true by what it pushes.
 * An agent that is away keeps the servers that it had.
 */
export function useServerLists(agents: () => readonly string[]) {
  const lists = shallowReactive(new Map<string, AgentList>())
  const listed = (agent: string) => lists.get(agent)

  watch(
    () => [...agents()],
    labels => {
      for (const [agent, { life }] of lists) {
        if (labels.includes(agent)) continue
        life.stop()
        lists.delete(agent)
      }
      for (const agent of labels) if (!lists.has(agent)) open(agent)
    },
    { immediate: true },
  )
  // Letting go of a thousand servers at once would hold up the next screen.
  onScopeDispose(() =>
    [...lists.values()].forEach(({ life }, index) => setTimeout(() => life.stop(), index * LET_GO_EVERY_MS)),
  )

  function open(agent: string) {
    const life = effectScope(true)
    const list: AgentList = shallowReactive({ isLoading: false, load: async () => {}, life })
    lists.set(agent, list)
    life.run(() => {
      list.load = useAgentList(agent, list)
      usePolling(list.load, RELOAD_MS)
      watch(
        () => getConnection(agent)?.isAuthenticated,
        isReady => isReady && list.load(),
      )
    })
  }

  const all = computed(() => agents().flatMap(agent => lists.get(agent)?.servers ?? []))
  const some = (test: (list: AgentList) => boolean) => [...lists.values()].some(test)

  return {
    servers: all,
    /** Whether the agent has told its servers; from then on those that it doesn't name are gone. */
    hasTold: (agent: string) => listed(agent)?.servers !== undefined,
    /** A list is asked for that was already there. */
    isSyncing: computed(() => some(({ isLoading, servers }) => isLoading && servers !== undefined)),
    isLoading: computed(() => some(({ isLoading, servers }) => isLoading && servers === undefined)),
    /** The agents whose servers can't be shown, and why. */
    failures: computed(() =>
      [...lists].flatMap(([agent, { servers, failure }]) =>
        !servers && failure ? [{ agent, failure }] : [],
      ),
    ),
    reload: () => lists.forEach(({ load }) => void load()),
  }
}

/** Keeps a listed server up to date. Its card shows what is being done with it, so no toast has to. */
function hold(agent: string, server: string, known: ServerRecord) {
  const actions = useActionsStore()
  const { letGo } = holdServer(agent, server, { known })
  actions.present(agent, server)
  return () => {
    letGo()
    actions.unpresent(agent, server)
  }
}

function useAgentList(agent: string, list: AgentList) {
  const held = new Map<string, () => void>()
  const begin = useLatest()
  onScopeDispose(() => held.forEach(letGo => letGo()))

  function take(records: readonly ServerRecord[]) {
    const servers = records.map(({ id, title }) => ({ agent, server: String(id), title }))
    const names = new Set(servers.map(({ server }) => server))
    for (const [server, letGo] of held) {
      if (names.has(server)) continue
      letGo()
      held.delete(server)
    }
    for (const record of records) {
      const server = String(record.id)
      if (!held.has(server)) held.set(server, hold(agent, server, record))
    }
    const isSame =
      list.servers?.length === servers.length && list.servers.every(({ server }) => names.has(server))
    if (!isSame) list.servers = servers
  }

  return async function load() {
    if (!getConnection(agent)?.isAuthenticated) return
    const isLatest = begin()
    list.isLoading = true
    const reply = await listServers(agent)
    if (!isLatest()) return
    list.isLoading = false
    list.failure = reply.status === 'ok' ? undefined : reply
    if (reply.status === 'ok') take((reply.servers ?? []).filter(({ id }) => id !== undefined && id !== null))
  }
}
