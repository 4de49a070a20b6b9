import { shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { WebhookEvent } from '@/core/protocol/webhooks'

/** What the forms offer to choose from. */
export interface WebhookSources {
  definitions: readonly WebhookEvent[]
  serverIds: readonly string[]
  supportedTitles: readonly string[]
}

/**
 * Servers and games need rights of their own: to whoever lacks them, the filters offer nothing, and the hooks stand all
 * the same.
 */
export function useWebhookSources(agent: string) {
  const sources = shallowRef<WebhookSources>({ definitions: [], serverIds: [], supportedTitles: [] })

  async function load() {
    const [titles, servers, events] = await Promise.all([
      askAgent(agent, 'list_supported_titles', {}),
      askAgent(agent, 'servers'),
      askAgent(agent, 'get_webhook_events', {}),
    ])
    const before = sources.value
    sources.value = {
      supportedTitles: titles.status === 'ok' ? (titles.parameters?.titles ?? []) : before.supportedTitles,
      serverIds:
        servers.status === 'ok' ? (servers.servers ?? []).map(({ id }) => String(id)) : before.serverIds,
      definitions: events.status === 'ok' ? (events.parameters?.events ?? []) : before.definitions,
    }
    return events.status === 'ok' ? undefined : events
  }

  return { sources, load }
}
