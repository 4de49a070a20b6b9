import { computed, shallowRef, watch } from 'vue'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { aboutAgent } from '@/core/servers/about'
import { listServers } from '@/core/servers/listServers'
import {
  currentServerOrder,
  putInOrder,
  readServerOrder,
  serverOrderKey,
  writeServerOrder,
} from '@/core/servers/serverOrder'
import { useSettingsStore } from '@/core/stores/settings'
import { useAgentMessages } from '@/core/asking/useAgentMessages'
import { writeExactJson } from '@/core/values/exactNumbers'
import { useLatest } from '@/core/asking/useLatest'
import { usePolling } from '@/core/asking/usePolling'

const RELOAD_MS = 10_000
/** After these the agent has another list, or a server another state. */
const CHANGES = [
  'server_start',
  'server_stop',
  'server_deploy',
  'server_import',
  'server_migrate_id',
  'server_copy',
  'server_remove',
] as const

/** The servers of a signed-in agent, in the order that the operator wants. */
export function useServerList(agent: string) {
  const settings = useSettingsStore()
  const reported = shallowRef<ServerRecord[]>()
  const ask = useLatest()
  /** Why the agent's last answer brought no list. */
  const failure = shallowRef<Failure>()

  const orderKey = computed(() =>
    serverOrderKey(agent, settings.shouldSyncWithDashboard ? 'dashboard' : 'sidebar'),
  )
  const servers = computed(() => {
    if (!reported.value) return undefined
    if (settings.isCustomOrderingEnabled)
      return putInOrder(reported.value, currentServerOrder(orderKey.value))
    return settings.defaultSortMethod === 'alphabetical' ? reported.value.toSorted(byId) : reported.value
  })

  async function load() {
    const isLatest = ask()
    const reply = await listServers(agent)
    if (!isLatest()) return
    if (reply.status !== 'ok') return report(reply)
    failure.value = undefined
    const records = reply.servers ?? []
    if (!isSameList(records, reported.value)) reported.value = records
    loadOrder()
  }

  /**
   * Says each reason once, not with every attempt. What expired may fare better next time, and in place of a list that
   * never came the sidebar itself says so.
   */
  function report(reply: Failure) {
    const isNews = reply.error !== failure.value?.error
    failure.value = reply
    if (isNews && reported.value && reply.error !== 'expired')
      notifyFailure('errors.reload_failed', reply, { about: aboutAgent(agent) })
  }

  /** Brings the stored order up to the servers that there are now. */
  function loadOrder() {
    if (!settings.isCustomOrderingEnabled || !reported.value?.length) return
    try {
      if (!readServerOrder(orderKey.value)) return
    } catch (cause) {
      console.error('Failed to load sidebar order:', cause)
      notify({
        type: 'warning',
        title: 'Order loading failed',
        text: 'Server order could not be loaded. Using default order.',
      })
      return
    }
    if (!store(servers.value!)) {
      notify({
        type: 'error',
        title: 'Order save failed',
        text: 'Could not save server order. Changes may be lost.',
      })
    }
  }

  function store(order: ServerRecord[]) {
    try {
      writeServerOrder(orderKey.value, order)
      return true
    } catch (cause) {
      console.error('Failed to save sidebar order:', cause)
      return false
    }
  }

  function saveOrder(order: ServerRecord[], { item }: { item: ServerRecord }) {
    const isSaved = store(order)
    if (isSaved) {
      notify({
        type: 'success',
        title: 'Server order updated',
        text: `Moved ${item.id} to new position`,
      })
    } else {
      notify({
        type: 'error',
        title: 'Reorder failed',
        text: 'Could not reorder servers. Order has been restored.',
      })
    }
    return isSaved
  }

  usePolling(load, RELOAD_MS)
  for (const action of CHANGES) useAgentMessages(agent, action, load)
  watch([() => settings.isCustomOrderingEnabled, orderKey], loadOrder)

  return { servers, failure, saveOrder }
}

/** Most answers change nothing that the sidebar shows, and drawing a thousand servers anew takes long. */
function isSameList(now: readonly ServerRecord[], before: readonly ServerRecord[] = []) {
  const isSame = (one: ServerRecord, other: ServerRecord) => {
    const [name, otherName] = [one.environment?.metadata, other.environment?.metadata]
    return (
      one.id === other.id &&
      one.title === other.title &&
      one.state === other.state &&
      (name === otherName || writeExactJson(name) === writeExactJson(otherName))
    )
  }
  return now.length === before.length && now.every((record, at) => isSame(record, before[at]!))
}

const byId = (one: ServerRecord, other: ServerRecord) => String(one.id).localeCompare(String(other.id))
