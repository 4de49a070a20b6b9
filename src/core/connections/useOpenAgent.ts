import { useRouter } from 'vue-router'
import { agentDiagnosisKey } from './diagnosis'
import { connectAgent, waitUntilReady } from './openConnection'
import { checkAgentAvailability } from './probes'
import { isInUse, type AgentConnection } from './registry'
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

  return async function openAgent(connection: AgentConnection, { replace = false } = {}) {
    const { name } = connection
    const isWanted = open()
    if (!connection.isConnected && ['available', 'checking'].includes(connection.availability)) {
      notify({ type: 'info', title: t('agents.notifications.connecting', { name }) })
      // After the start the manager looks for one agent after the other; this one needn't wait for its turn.
      const isThere = connection.availability === 'available' || (await checkAgentAvailability(name))
      if (!isInUse(connection) && !(isThere && (await connectAgent(name, { preflight: true })))) {
        const title = t('agents.notifications.connection_failed', { name })
        const diagnosis = agentDiagnosisKey(connection)
        const text = t(diagnosis ?? 'agents.notifications.connection_failed_description')
        return notify({ type: 'error', title, text })
      }
      notify({ type: 'info', title: t('agents.notifications.waiting_for_ready', { name }) })
      try {
        await waitUntilReady(name)
      } catch {
        return notify({ type: 'error', title: t('agents.notifications.connection_timeout', { name }) })
      }
    }
    if (!isWanted()) return
    await router.push({ name: 'agent_view', params: { label: name }, replace })
  }
}
