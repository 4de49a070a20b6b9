import { useRouter } from 'vue-router'
import { holdAgent } from './agentWork'
import { agentDiagnosisKey } from './diagnosis'
import { connectAgent, waitUntilReady } from './openConnection'
import { checkAgentAvailability } from './probes'
import { isInUse, type AgentConnection } from './registry'
import { settleAgent } from './release'
import { notify } from '../notifications/notificationService'
import { useI18n } from '../texts/texts'
import { useLatest } from '../asking/useLatest'

/**
 * Leads to the screens of an agent. One that waits for the operator is connected first; whoever leaves the component
 * meanwhile isn't called back.
 */
export function useOpenAgent() {
  const { t } = useI18n()
  const router = useRouter()
  const open = useLatest()
  const isScreenOpen = useLatest()()

  function notifyFailure(title: string, connection: AgentConnection) {
    const diagnosis = agentDiagnosisKey(connection)
    notify({
      type: 'error',
      title,
      text: t(diagnosis ?? 'agents.notifications.connection_failed_description'),
    })
  }

  return async function openAgent(connection: AgentConnection, { replace = false } = {}) {
    const { name } = connection
    const isWanted = open()
    if (!connection.isAuthenticated) {
      notify({ type: 'info', title: t('agents.notifications.connecting', { name }) })
      // Held, since browser mode would let go of it for another one that signs in meanwhile.
      if (!(await holdAgent(name, reach(connection))))
        return notifyFailure(t('agents.notifications.connection_failed', { name }), connection)
      notify({ type: 'info', title: t('agents.notifications.waiting_for_ready', { name }) })
      try {
        await holdAgent(name, waitUntilReady(name))
      } catch {
        const isLate = !connection.signInFailure
        const key = isLate
          ? 'agents.notifications.connection_timeout'
          : 'agents.notifications.connection_failed'
        return notifyFailure(t(key, { name }), connection)
      }
    }
    if (!isScreenOpen()) return settleAgent(name, false)
    if (isWanted()) await router.push({ name: 'agent_view', params: { label: name }, replace })
  }
}

/** Whether a connection to the agent is there or on its way. */
async function reach(connection: AgentConnection): Promise<boolean> {
  const { name } = connection
  if (connection.isConnected) return true
  // What is known of it may be old, and an attempt to connect to a host that is off takes long to fail.
  const isThere = connection.availability === 'available' || (await checkAgentAvailability(name))
  if (connection.isConnected) return true
  return isThere && (isInUse(connection) || connectAgent(name, { preflight: true }))
}
