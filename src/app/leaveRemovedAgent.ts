import { titleOf, type AgentConnection } from '@/core/connections/registry'
import { notify } from '@/core/notifications/notificationService'
import { useManagerStore } from '@/core/stores/manager'
import { translate } from '@/core/texts/texts'
import { router } from './router/router'

/** Another manager has removed the agent: on its screens nothing would ever be answered again. */
export function leaveRemovedAgent(connection: AgentConnection) {
  const { name } = connection
  const manager = useManagerStore()
  if (manager.agent === name) manager.setAgent()
  if (router.currentRoute.value.params.label !== name) return
  const title = translate('agents.notifications.removed', { name: titleOf(connection) })
  notify({ type: 'warning', title, duration: 0 })
  void router.replace({ name: 'default' })
}
