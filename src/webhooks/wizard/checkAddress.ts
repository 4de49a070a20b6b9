import type { TextKey } from '@/core/texts/keys'
import { isDiscordWebhookUrl, requestAddress } from '../rules/discordAddress'
import type { WebhookKind } from '../rules/webhookRecord'

const ANSWER_MS = 15_000

export interface AddressVerdict {
  type: 'success' | 'warning' | 'error'
  text: TextKey
  /** Of the Discord channel. */
  name?: string
}

/** What can be said without asking anybody; nothing for a Discord address that has to be asked. */
export function judgeAddress(url: string, kind: WebhookKind): AddressVerdict | undefined {
  if (!URL.canParse(url)) return { type: 'error', text: 'WebHookWizard.validation.invalidUrl' }
  if (kind === 'other') return { type: 'success', text: 'WebHookWizard.validation.urlFormatValid' }
  if (!isDiscordWebhookUrl(url)) return { type: 'error', text: 'WebHookWizard.validation.notDiscordUrl' }
  if (!url.includes('/api/webhooks/'))
    return { type: 'error', text: 'WebHookWizard.validation.invalidDiscordWebhook' }
  return undefined
}

/** Asks Discord whether the webhook is there. Only a clear no is an error. */
export async function probeDiscordWebhook(url: string): Promise<AddressVerdict> {
  try {
    const reply = await fetch(requestAddress(url), {
      credentials: 'omit',
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    if (reply.status === 404)
      return { type: 'error', text: 'WebHookWizard.validation.discordWebhookNotFound' }
    if (!reply.ok) return { type: 'warning', text: 'WebHookWizard.validation.discordWebhookUnknown' }
    const { name } = ((await reply.json()) ?? {}) as { name?: string }
    return {
      type: 'success',
      text: 'WebHookWizard.validation.discordWebhookValid',
      name: name || 'Unknown',
    }
  } catch {
    return { type: 'warning', text: 'WebHookWizard.validation.discordWebhookConnectionError' }
  }
}
