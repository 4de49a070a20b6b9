import { computed, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import type { WebhookEvent } from '@/core/protocol/webhooks'
import { listServers } from '@/core/servers/listServers'

/** What the forms offer to choose from. */
export interface WebhookSources {
  definitions: readonly WebhookEvent[]
  serverIds: readonly string[]
  supportedTitles: readonly string[]
}

export function useWebhookSources(agent: string) {
  const {
    content: definitions,
    failure,
    load,
  } = useLoad(
    () => askAgent(agent, 'get_webhook_events', {}),
    reply => reply.parameters?.events ?? [],
  )
  const choices = shallowRef({ serverIds: [] as string[], supportedTitles: [] as string[] })
  const sources = computed<WebhookSources>(() => ({ definitions: definitions.value ?? [], ...choices.value }))

  /**
   * Servers and games need rights of their own: to whoever lacks them, the filters offer nothing, and the hooks stand
   * all the same.
   */
  async function loadChoices() {
    const [titles, servers] = await Promise.all([
      askAgent(agent, 'list_supported_titles', {}),
      listServers(agent),
    ])
    const before = choices.value
    choices.value = {
      supportedTitles: titles.status === 'ok' ? (titles.parameters?.titles ?? []) : before.supportedTitles,
      serverIds:
        servers.status === 'ok' ? (servers.servers ?? []).map(({ id }) => String(id)) : before.serverIds,
    }
  }

  return { sources, definitions, failure, load, loadChoices }
}
