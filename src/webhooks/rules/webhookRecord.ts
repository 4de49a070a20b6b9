import type { WebhookEvent, WebhookRecord } from '@/core/protocol/webhooks'
import { isPlainObject } from '@/core/values/isPlainObject'
import { parseJson } from '@/core/values/parseJson'

export const WILDCARD_EVENT = '*'
export const WILDCARD_CATEGORY = '*'
export const WILDCARD_PAYLOAD = '{}'

/** What a hook for all events always holds: the agent builds the body of its deliveries by itself. */
export const wildcardWebhookFields = () => ({
  category: WILDCARD_CATEGORY,
  event: WILDCARD_EVENT,
  filter: [] as string[],
  payload: WILDCARD_PAYLOAD,
  filter_type: '',
})

export type WebhookKind = 'discord' | 'other'

export interface HeaderRow {
  key: string
  value: string
}

export const isWildcardEvent = (event: unknown) => event === WILDCARD_EVENT

export const isWildcardWebhook = (hook: Pick<WebhookRecord, 'event' | 'category'> | null | undefined) =>
  hook?.event === WILDCARD_EVENT && hook.category === WILDCARD_CATEGORY

export const hasWildcardDefinition = (definitions: unknown) =>
  Array.isArray(definitions) && definitions.some(isWildcardWebhook)

/** All events first. */
export function orderWebhookDefinitions(definitions: readonly WebhookEvent[] | undefined): WebhookEvent[] {
  if (!Array.isArray(definitions)) return []
  return [
    ...definitions.filter(isWildcardWebhook),
    ...definitions.filter(definition => !isWildcardWebhook(definition)),
  ]
}

/** Discord refuses the body that agents send for all events. */
export const filterDefinitionsForType = (
  definitions: readonly WebhookEvent[] | undefined,
  kind: WebhookKind,
) =>
  orderWebhookDefinitions(definitions).filter(
    definition => kind !== 'discord' || !isWildcardWebhook(definition),
  )

export const formatWebhookEventLabel = (event: string | null | undefined, allEventsLabel: string) =>
  isWildcardEvent(event) ? allEventsLabel : (event ?? '')

const CATEGORIES: Record<string, string> = {
  agent: 'agent',
  session: 'agent',
  server: 'server',
  title: 'title',
  mod: 'title',
}

/** For an event that the agent defines without a category, or not at all. */
export const categoryForEvent = (event: string) =>
  new Map(Object.entries(CATEGORIES)).get(event.split('.', 1)[0]!) ?? 'default'

const isContentType = (name: string) => name.toLowerCase() === 'content-type'
const JSON_TYPE = 'application/json'

export function ensureJsonContentTypeRow(rows: readonly HeaderRow[] | undefined): HeaderRow[] {
  const copy = [...(rows ?? [])]
  return copy.some(({ key }) => isContentType(key))
    ? copy
    : [...copy, { key: 'Content-Type', value: JSON_TYPE }]
}

/** Discord takes nothing but JSON, whatever the operator has entered before. */
export function withDiscordContentType(rows: readonly HeaderRow[]): HeaderRow[] {
  const place = rows.findIndex(({ key }) => isContentType(key))
  const row = { key: 'Content-Type', value: JSON_TYPE }
  return place < 0 ? [...rows, row] : rows.with(place, row)
}

/** Blanks around are no part of a header. Rows without a name don't count; of two with the same name, the later one does. */
export const headersOf = (rows: readonly HeaderRow[]): Record<string, string> =>
  Object.fromEntries(rows.map(({ key, value }) => [key.trim(), value.trim()] as const).filter(([key]) => key))

/** Agents list the headers of a hook as JSON text. */
export function headerRowsOf({ headers }: Pick<WebhookRecord, 'headers'>): HeaderRow[] {
  const held = typeof headers === 'string' ? parseJson(headers) : headers
  if (!isPlainObject(held)) return []
  return Object.entries(held).map(([key, value]) => ({ key, value: String(value) }))
}
