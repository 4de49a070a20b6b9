import type { NoParameters } from './envelope'

export interface WebhookRecord {
  id: number | string
  url?: string
  event?: string
  category?: string | null
  filter?: string[] | string
  filter_type?: string | null
  /** JSON text, unlike what is sent. */
  headers?: string
  payload?: string
  /** Some agents list 1 or 0. */
  retry?: boolean | number
  /** In seconds. */
  timeout?: number
}

/** An event to which a webhook can listen. */
export interface WebhookEvent {
  event: string
  category?: string
  /** "server", "title", empty or another kind. */
  filter_type?: string
  allow_filter?: boolean
  templates?: { template: string; description?: string }[]
}

export interface WebhookDelivery {
  id?: number | string
  /** In seconds since 1970. */
  date?: number
  event?: string
  status?: 'success' | 'error'
  webhook?: number | string
  payload?: unknown
  response?: unknown
}

export interface WebhookSettings {
  url: string
  headers: Record<string, string>
  payload: string
  retry: boolean
  /** In seconds. */
  timeout: number
  /** A plain text when the filter is neither for servers nor for titles. */
  filter: string[] | string
}

export interface WebhookTarget {
  category: string | null
  event: string
  filter_type: string | null
}

export interface WebhookActions {
  list_webhooks: { send: NoParameters; reply: { parameters?: { webhooks?: WebhookRecord[] } } }
  get_webhook_events: { send: NoParameters; reply: { parameters?: { events?: WebhookEvent[] } } }
  create_webhook: { send: WebhookSettings & WebhookTarget; reply: unknown }
  /** Without a target the hook keeps listening to the same event. */
  update_webhook: {
    send: WebhookSettings & Partial<WebhookTarget> & { webhook_id: number | string }
    reply: unknown
  }
  delete_webhook: { send: { webhook_id: number | string }; reply: unknown }
  /** The deliveries since a moment, in seconds since 1970. */
  list_webhook_deliveries: {
    send: { webhook: number | string; date: number }
    reply: { parameters?: { deliveries?: WebhookDelivery[] } }
  }
}
