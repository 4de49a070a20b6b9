import { computed } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useLoad } from '@/core/asking/useLoad'
import type { ServerRecord } from '@/core/protocol/servers'
import type { TaskOperation } from '@/core/protocol/tasks'
import { listServers } from '@/core/servers/listServers'
import { taskServerLabels } from './taskRecord'

/** What a task can be about. While a list is unknown it is empty, and its fault says why. */
export interface TaskSources {
  servers: readonly ServerRecord[]
  /** What the server with this id is called; the id itself where it isn't listed. */
  serverLabel: (id: string) => string
  operations: readonly TaskOperation[]
  areServersKnown: boolean
  areOperationsKnown: boolean
  serversFault?: string
  operationsFault?: string
}

export function useTaskSources(agent: string) {
  const servers = useLoad(
    () => listServers(agent),
    reply => reply.servers ?? [],
  )
  const operations = useLoad(
    () => askAgent(agent, 'task_operations_list', {}),
    reply => reply.parameters?.operations ?? [],
  )

  const serverLabels = computed(() => taskServerLabels(servers.content.value ?? []))
  const sources = computed<TaskSources>(() => ({
    servers: servers.content.value ?? [],
    serverLabel: id => serverLabels.value.get(id) ?? id,
    operations: operations.content.value ?? [],
    areServersKnown: !!servers.content.value,
    areOperationsKnown: !!operations.content.value,
    serversFault: servers.failure.value && reasonOf(servers.failure.value),
    operationsFault: operations.failure.value && reasonOf(operations.failure.value),
  }))

  /** Servers come and go; what the agent can do to them stays. */
  function load() {
    void servers.load()
    if (!operations.content.value) void operations.load()
  }

  return { sources, load }
}
