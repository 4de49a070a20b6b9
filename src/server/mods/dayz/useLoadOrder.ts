import { ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import type { ServerModEntry } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import type { ModManager } from '../core/useModManager'
import type { OrderChange } from './loadOrder'

/** Changes the load order, one change at a time. The order that shows is always the agent's. */
export function useLoadOrder(agent: string, server: string, manager: ModManager) {
  const { t } = useI18n()
  const isChanging = ref(false)

  /** True when the list read afterwards has the change, whatever the agent said. */
  async function change(mod: ServerModEntry, { hierarchy, server_mod, isIn }: OrderChange) {
    if (isChanging.value) return false
    isChanging.value = true
    const reply = await askAgent(agent, 'mod_change', {
      ...{ server, entity_id: mod.mod_id, hierarchy, server_mod },
    })
    await manager.load()
    isChanging.value = false
    if (isIn(manager.mods)) return true
    notify({
      type: 'error',
      title: t('ViewDayZ.messages.failedToUpdateMod', { modId: mod.mod_id }),
      text: reply.status === 'error' ? reasonOf(reply) : '',
    })
    return false
  }

  return { isChanging, change }
}
