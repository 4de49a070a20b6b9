import { askAgent } from '@/core/asking/askAgent'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { WebhookRecord, WebhookSettings, WebhookTarget } from '@/core/protocol/webhooks'
import { draftOf, recordOf, typedSettingsOf } from '../rules/webhookDraft'

const saves = rememberSaves<WebhookSettings>()
const keyOf = (agent: string, { id }: WebhookRecord) => `${agent}\n${id}`

/** The webhooks of an agent, also where it still lists one as it was before a save. */
export async function askWebhooks(agent: string) {
  const reply = await askAgent(agent, 'list_webhooks', {})
  if (reply.status === 'error') return reply
  const webhooks = (reply.parameters?.webhooks ?? []).map(hook => {
    const listed = typedSettingsOf(draftOf(hook))
    const settings = saves.correct(keyOf(agent, hook), listed)
    return settings === listed ? hook : recordOf(hook, settings)
  })
  return { status: 'ok' as const, webhooks }
}

/** Saves the settings of a hook that was just asked for. */
export async function updateWebhook(
  agent: string,
  hook: WebhookRecord,
  settings: WebhookSettings,
  target?: WebhookTarget,
) {
  const reply = await askAgent(agent, 'update_webhook', { webhook_id: hook.id, ...settings, ...target })
  if (reply.status === 'ok') saves.add(keyOf(agent, hook), typedSettingsOf(draftOf(hook)), settings)
  return reply
}
