import { maskSecretText } from '@/core/access/secrets'
import { notify } from '@/core/notifications/notificationService'
import { translate } from '@/core/texts/texts'
import { discordDeliveryUrl, requestAddress } from './rules/discordAddress'
import { buildTestBody } from './rules/payload'
import { kindOf, type WebhookDraft } from './rules/webhookDraft'
import type { WebhookSources } from './useWebhookSources'

const ANSWER_MS = 30_000

/** Posts a hook's payload to its address, from here and not through the agent, and says how that went. */
export async function testWebhook(draft: WebhookDraft, { serverIds, supportedTitles }: WebhookSources) {
  const kind = kindOf(draft)
  const body = buildTestBody(draft.payload, kind, { serverIds, supportedTitles, event: draft.event })
  try {
    const address = kind.isWildcard ? draft.url : discordDeliveryUrl(draft.url, body)
    const { ok, status } = await fetch(requestAddress(address), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body,
      credentials: 'omit',
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    const title = translate('WebHookList.notifications.testWebhookSent', { status })
    notify({ type: ok ? 'success' : 'error', title })
  } catch (cause) {
    const { message } = cause as Error
    notify({
      type: 'error',
      title: translate('WebHookList.notifications.testWebhookFailed', { error: maskSecretText(message) }),
    })
  }
}
