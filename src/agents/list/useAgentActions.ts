/*
 * Reconnects or removes an agent of the list and tells the operator how it went. A reconnect
 * passes the guard in reconnectAgent, then openAnew drops the old socket, probes the agent and
 * signs in; it answers with a text on failure and with undefined on success. The reactive set of
 * labels is shared with the caller, which can show from it what is under way.
 */
import { reactive } from 'vue'
import { useLatest } from '@/core/asking/useLatest'
import { holdAgent } from '@/core/connections/agentWork'
import { agentDiagnosisKey } from '@/core/connections/diagnosis'
import { connectAgent, waitUntilReady } from '@/core/connections/openConnection'
import { checkAgentAvailability } from '@/core/connections/probes'
import { getConnection, titleOf, type AgentConnection } from '@/core/connections/registry'
import { leaveSocket, settleAgent } from '@/core/connections/release'
import { removeConnection } from '@/core/connections/removal'
import { askKeyringAgain } from '@/core/connections/startAgents'
import { mayRemoveAgent } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { useManagerStore } from '@/core/stores/manager'
import { useI18n } from '@/core/texts/texts'

/** What the operator can do with an agent of the list. */
export function useAgentActions() {
  const { t } = useI18n()
  const manager = useManagerStore()
  const isScreenOpen = useLatest()()
  /** Labels of the agents that are being connected anew. */
  const reconnecting = reactive(new Set<string>())

  function diagnosisOf(connection: AgentConnection) {
    const key = agentDiagnosisKey(connection)
    return key && t(key)
  }

  async function reconnectAgent(connection: AgentConnection) {
    const { name } = connection
    // No await lies between this check and the add, so two quick presses can't both get through.
    if (reconnecting.has(name)) return
    reconnecting.add(name)
    try {
      notify({ type: 'info', title: t('agents.notifications.reconnecting', { name }) })
      // The call to openAnew starts at once, while the arguments are evaluated, so holdAgent
      // receives a promise that is already under way.
      const failure = await holdAgent(name, openAnew(connection))
      if (failure)
        return notify({
          type: 'error',
          about: titleOf(connection),
          title: 'Reconnection failed',
          text: failure,
        })
      const text = `Connection to ${titleOf(connection)} re-established`
      notify({ type: 'success', title: 'Reconnected successfully', text })
    } finally {
      // Runs after success, failure and a throw alike. A label left behind would make each later
      // attempt return at the guard.
      reconnecting.delete(name)
    }
  }

  /** Answers why the agent isn't signed in again. */
  async function openAnew(connection: AgentConnection): Promise<string | undefined> {
    const { name } = connection
    const title = titleOf(connection)
    if (!getConnection(name)) return 'Connection details not found'

    if (connection.signInFailure === 'keyring_locked') await askKeyringAgain(connection)
    leaveSocket(connection)
    notify({ type: 'info', title: 'Checking availability', text: `Verifying ${title} is reachable` })
    if (!(await checkAgentAvailability(name))) return diagnosisOf(connection) ?? `${title} is not available`
    try {
      // Both a false answer and a throw from either await end at the return below, so the agent is
      // settled only once it is ready.
      if (await connectAgent(name, { preflight: true })) {
        await waitUntilReady(name)
        settleAgent(name, isScreenOpen())
        return undefined
      }
    } catch {
      // it didn't sign in in time
    }
    return diagnosisOf(connection) ?? `Failed to reconnect to ${title}`
  }

  async function removeAgent({ name }: AgentConnection) {
    if (!(await mayRemoveAgent(name))) return
    if (!(await removeConnection(name)))
      return notify({ type: 'error', title: t('agents.notifications.remove_failed', { name }) })
    // Clears the selection only after the removal succeeded; a refused or failed removal leaves
    // the agent selected.
    if (manager.agent === name) manager.setAgent()
    notify({ type: 'warning', title: t('agents.notifications.removed', { name }) })
  }

  return { reconnecting, reconnectAgent, removeAgent }
}
