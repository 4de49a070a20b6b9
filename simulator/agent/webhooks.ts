import type { WebhookActions, WebhookEvent, WebhookRecord } from '@/core/protocol/webhooks'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

const serverTemplates = [
  { template: '{{server}}', description: 'Id of the server' },
  { template: '{{server_name}}', description: 'Name of the server' },
  { template: '{{title}}', description: 'Game title' },
]

const events: WebhookEvent[] = [
  { event: '*', category: '*', filter_type: '', allow_filter: false, templates: [] },
  ...['server.started', 'server.stopped', 'server.updated_mod', 'server.updated_title'].map(event => ({
    ...{ event, category: 'server', filter_type: 'server', allow_filter: true, templates: serverTemplates },
  })),
  {
    ...{ event: 'mod.updated', category: 'title', filter_type: 'title', allow_filter: true },
    templates: [{ template: '{{title}}', description: 'Game title' }],
  },
  ...['session.begin', 'session.ended'].map(event => ({
    ...{ event, category: 'agent', filter_type: '', allow_filter: false },
    templates: [{ template: '{{username}}', description: 'Who signed in' }],
  })),
]

export const webhookActions: ActionsOf<WebhookActions> = {
  list_webhooks: (_, { agent }) => ({ parameters: { webhooks: agent.webhooks } }),

  get_webhook_events: () => ({ parameters: { events } }),

  create_webhook({ headers, ...settings }, { agent }) {
    const id = 1 + Math.max(0, ...agent.webhooks.map(hook => Number(hook.id)))
    agent.webhooks.push({ ...settings, id, headers: JSON.stringify(headers) })
  },

  update_webhook({ webhook_id, headers, ...changes }, { agent }) {
    Object.assign(find(agent, webhook_id), { ...changes, headers: JSON.stringify(headers) })
  },

  delete_webhook({ webhook_id }, { agent }) {
    agent.webhooks.splice(agent.webhooks.indexOf(find(agent, webhook_id)), 1)
  },

  list_webhook_deliveries: ({ webhook, date }, { agent }) => ({
    parameters: {
      deliveries: agent.webhookDeliveries.filter(
        delivery => String(delivery.webhook) === String(webhook) && (delivery.date ?? 0) >= date,
      ),
    },
  }),
}

function find(agent: SimulatedAgent, id: number | string): WebhookRecord {
  const hook = agent.webhooks.find(hook => String(hook.id) === String(id))
  if (!hook) throw new Refusal('webhook-error', 'There is no such webhook')
  return hook
}
