import { ref, shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLatest } from '@/core/asking/useLatest'
import { useLoad } from '@/core/asking/useLoad'
import { isPassing, useRepeats } from '@/core/asking/useRepeats'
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
  const repeats = useRepeats()

  const {
    content: webhookIds,
    failure,
    load: loadIds,
  } = useLoad(
    () => askAgent(agent, 'list_webhooks', {}),
    reply => (reply.parameters?.webhooks ?? []).map(({ id }) => id),
  )

  function load() {
    deliveries.value = []
    missing.value = undefined
    return read(selectedIds.value.length ? selectedIds.value : (webhookIds.value ?? []))
  }

  /** Adds what these hooks have delivered. */
  async function read(webhooks: readonly WebhookId[]) {
    const isLatest = begin()
    repeats.stop()
    const wanted = range.value
    const { start } = boundsOf(wanted)
    isLoading.value = true
    const unread: WebhookId[] = []
    let last: Failure | undefined
    for (const webhook of webhooks) {
      const reply = await askAgent(agent, 'list_webhook_deliveries', { webhook, date: start })
      if (!isLatest()) return
      if (reply.status !== 'ok') {
        if (!last || !isPassing(last)) missing.value = last = reply
        unread.push(webhook)
      } else
        deliveries.value = withinDays([...deliveries.value, ...(reply.parameters?.deliveries ?? [])], wanted)
    }
    missing.value = last
    repeats.noteReply(last ?? { status: 'ok' }, () => read(unread))
    isLoading.value = false
  }

  watch([webhookIds, selectedIds, range], load)
  void loadIds()

  return { range, selectedIds, webhookIds, failure, deliveries, missing, isLoading, loadIds, load }
}
