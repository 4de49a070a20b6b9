/*
 * Keeps the webhooks of an agent and describes the events that they can listen to. The
 * descriptions are built once by the helpers below and are the same for each agent, while webhooks
 * and deliveries belong to the agent. Ids are compared as strings, since they may be numbers or
 * text.
 */
import type { WebhookActions, WebhookEvent, WebhookRecord } from '@/core/protocol/webhooks'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

/**
 * Puts the three placeholders that these events share after the described ones. With only `user`
 * described, the list is user, event, date, date_iso, each name in double braces.
 */
const templates = (described: Record<string, string>) =>
  Object.entries({
    ...described,
    event: 'Name of the event',
    date: 'When it happened, in seconds',
    date_iso: 'When it happened',
  }).map(([name, description]) => ({ template: `{{${name}}}`, description }))

const ofServer = { server: 'Id of the server', server_name: 'Name of the server', title: 'Game title' }
const ofMod = { mod: 'Name of the mod', mod_id: 'Id of the mod' }

/**
 * `more` adds to the three server placeholders: "server.stopped" gets `reason` after `title`,
 * followed by the shared ones.
 */
const serverEvent = (event: string, more: Record<string, string> = {}): WebhookEvent => ({
  event,
  category: 'server',
  filter_type: 'server',
  allow_filter: true,
  templates: templates({ ...ofServer, ...more }),
})

const events: WebhookEvent[] = [
  { event: '*', category: '*', filter_type: '', allow_filter: false, templates: [] },
  serverEvent('server.started'),
  serverEvent('server.stopped', { reason: 'Why it stopped' }),
  serverEvent('server.updated_mod', ofMod),
  serverEvent('server.updated_title'),
  {
    event: 'mod.updated',
    filter_type: 'title',
    allow_filter: true, // this one has no category
    templates: templates({ title: 'Game title', ...ofMod }),
  },
  ...['session.begin', 'session.ended'].map(event => ({
    event,
    category: 'agent',
    filter_type: 'user',
    allow_filter: true,
    templates: templates({ user: 'Who signed in', ip_address: 'From where', session: 'Id of the session' }),
  })),
]

export const webhookActions: ActionsOf<WebhookActions> = {
  list_webhooks: (_, { agent }) => ({ parameters: { webhooks: agent.webhooks } }),

  get_webhook_events: () => ({ parameters: { events } }),

  create_webhook({ headers, ...settings }, { agent }) {
    // One above the highest id: 9, 12 and 14 lead to 15. The 0 makes an empty list start at 1,
    // where `Math.max` without arguments would give -Infinity.
    const id = 1 + Math.max(0, ...agent.webhooks.map(hook => Number(hook.id)))
    // The record holds the headers as JSON text, though the request brings them unserialised.
    agent.webhooks.push({ ...settings, id, headers: JSON.stringify(headers) })
  },

  update_webhook({ webhook_id, headers, ...changes }, { agent }) {
    // Changes the record in place, so its id stays, as do the fields that aren't among the
    // changes.
    Object.assign(find(agent, webhook_id), { ...changes, headers: JSON.stringify(headers) })
  },

  delete_webhook({ webhook_id }, { agent }) {
    agent.webhooks.splice(agent.webhooks.indexOf(find(agent, webhook_id)), 1)
  },

  // `date` is the earliest moment and is itself included. A delivery without a date counts as 0.
  list_webhook_deliveries: ({ webhook, date }, { agent }) => ({
    parameters: {
      deliveries: agent.webhookDeliveries.filter(
        delivery => String(delivery.webhook) === String(webhook) && (delivery.date ?? 0) >= date,
      ),
    },
  }),
}

/**
 * Finds the same webhook for 12 and "12", and throws for an unknown id, so the `splice` in
 * `delete_webhook` never gets -1.
 */
function find(agent: SimulatedAgent, id: number | string): WebhookRecord {
  const hook = agent.webhooks.find(hook => String(hook.id) === String(id))
  if (!hook) throw new Refusal('webhook-error', 'There is no such webhook')
  return hook
}
