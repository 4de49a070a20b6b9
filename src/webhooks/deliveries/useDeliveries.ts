import { ref, shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLatest } from '@/core/asking/useLatest'
import { useLoad } from '@/core/asking/useLoad'
import type { Failure } from '@/core/protocol/envelope'
import type { WebhookDelivery, WebhookRecord } from '@/core/protocol/webhooks'
import { boundsOf, lastTwoDays, withinDays, type DayRange } from '@/core/values/dayRange'

type WebhookId = WebhookRecord['id']

/** What an agent's hooks have delivered on some days. The agent is asked for one hook after the other. */
export function useDeliveries(agent: string) {
  const range = shallowRef<DayRange>(lastTwoDays())
  /** The hooks that are asked about; without any, all. */
  const selectedIds = shallowRef<WebhookId[]>([])
  const deliveries = shallowRef<WebhookDelivery[]>([])
  /** Why the deliveries of at least one hook are missing. */
  const missing = shallowRef<Failure>()
  const isLoading = ref(false)
  const begin = useLatest()

  const {
    content: webhookIds,
    failure,
    load: loadIds,
  } = useLoad(
    () => askAgent(agent, 'list_webhooks', {}),
    reply => (reply.parameters?.webhooks ?? []).map(({ id }) => id),
  )

  async function load() {
    const isLatest = begin()
    const wanted = range.value
    const { start } = boundsOf(wanted)
    isLoading.value = true
    deliveries.value = []
    missing.value = undefined
    for (const webhook of selectedIds.value.length ? selectedIds.value : (webhookIds.value ?? [])) {
      const reply = await askAgent(agent, 'list_webhook_deliveries', { webhook, date: start })
      if (!isLatest()) return
      if (reply.status !== 'ok') missing.value = reply
      else
        deliveries.value = withinDays([...deliveries.value, ...(reply.parameters?.deliveries ?? [])], wanted)
    }
    isLoading.value = false
  }

  watch([webhookIds, selectedIds, range], load)
  void loadIds()

  return { range, selectedIds, webhookIds, failure, deliveries, missing, isLoading, loadIds, load }
}
