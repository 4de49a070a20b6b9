import { mergeEdits, type Sides } from '@/core/editing/differences'
import { keepTicks } from '@/core/editing/keepTicks'
import type { WebhookEvent, WebhookRecord, WebhookSettings, WebhookTarget } from '@/core/protocol/webhooks'
import { discordDeliveryUrl, isDiscordWebhookUrl } from './discordAddress'
import { openStoredPayload, payloadCheck, preparePayloadForSave } from './payload'
import {
  categoryForEvent,
  ensureJsonContentTypeRow,
  headerRowsOf,
  headersOf,
  isWildcardEvent,
  isWildcardWebhook,
  wildcardWebhookFields,
  type HeaderRow,
} from './webhookRecord'

/** A hook as the forms edit it. */
export interface WebhookDraft {
  url: string
  /** Empty until one is chosen. */
  event: string
  category: string | null
  filter: string[] | string
  filter_type: string | null
  headerRows: HeaderRow[]
  payload: string
  retry: boolean
  /** In seconds; empty while the field is. */
  timeout: number | ''
  /** What was typed before all events were chosen. */
  setAsidePayload?: string
}

export const newWebhookDraft = (): WebhookDraft => ({
  url: '',
  event: '',
  category: null,
  filter: [],
  filter_type: null,
  headerRows: [],
  payload: '',
  retry: true,
  timeout: 60,
})

export function draftOf(hook: WebhookRecord): WebhookDraft {
  const rows = headerRowsOf(hook)
  return {
    url: hook.url ?? '',
    event: hook.event ?? '',
    category: hook.category ?? null,
    filter: Array.isArray(hook.filter) ? [...hook.filter] : (hook.filter ?? []),
    filter_type: hook.filter_type ?? null,
    headerRows: isWildcardWebhook(hook) ? ensureJsonContentTypeRow(rows) : rows,
    payload: openStoredPayload(hook.payload),
    retry: !!hook.retry,
    timeout: hook.timeout ?? '',
    ...(isWildcardWebhook(hook) && wildcardWebhookFields()),
  }
}

export const definitionOf = (event: string | undefined, definitions: readonly WebhookEvent[]) =>
  definitions.find(definition => definition.event === event)

/** The draft after another event was chosen, with all that depends on it. */
export function withEvent(
  draft: WebhookDraft,
  event: string,
  definitions: readonly WebhookEvent[],
): WebhookDraft {
  if (isWildcardEvent(event))
    return {
      ...draft,
      ...wildcardWebhookFields(),
      setAsidePayload: draft.setAsidePayload ?? draft.payload,
      headerRows: ensureJsonContentTypeRow(draft.headerRows),
    }
  const { setAsidePayload, ...rest } = draft
  const definition = definitionOf(event, definitions)
  const filter_type = definition?.filter_type ?? null
  const keepsFilter = !!definition?.allow_filter && filter_type === draft.filter_type
  return {
    ...rest,
    event,
    category: definition?.category || categoryForEvent(event),
    filter_type,
    filter: keepsFilter ? draft.filter : [],
    payload: setAsidePayload ?? draft.payload,
  }
}

export const kindOf = (draft: WebhookDraft) => ({
  isWildcard: isWildcardWebhook(draft),
  isDiscord: isDiscordWebhookUrl(draft.url),
})

/** Whether the payload could be delivered as it is. */
export function canTest(draft: WebhookDraft) {
  const kind = kindOf(draft)
  const hasPayload = kind.isWildcard || !!draft.payload
  return !!draft.event && !!draft.url.trim() && hasPayload && payloadCheck(draft.payload, kind).isValid
}

export const isTimeoutValid = ({ timeout }: WebhookDraft) => timeout !== '' && timeout >= 1

export const canSave = (draft: WebhookDraft) => canTest(draft) && isTimeoutValid(draft)

/** What an agent is sent to create the hook; to change one, it takes only the settings. */
export function settingsOf(draft: WebhookDraft): WebhookSettings {
  const kind = kindOf(draft)
  const rows = kind.isWildcard ? ensureJsonContentTypeRow(draft.headerRows) : draft.headerRows
  return {
    ...preparePayloadForSave(draft.payload, draft.url.trim(), kind),
    headers: headersOf(rows),
    retry: draft.retry,
    timeout: Number(draft.timeout),
    filter: draft.filter === '' ? [] : draft.filter,
  }
}

/** As `settingsOf`, but with the address as it was typed: what the payload adds to that is no edit of it. */
export const typedSettingsOf = (draft: WebhookDraft): WebhookSettings => ({
  ...settingsOf(draft),
  url: draft.url.trim(),
})

/** What was edited of a hook, on top of what it has become. */
export function mergeHooks(sides: Sides<WebhookSettings>): WebhookSettings {
  const merged = mergeEdits(sides)
  return {
    ...merged,
    filter: mergeFilters(sides) ?? merged.filter,
    url: discordDeliveryUrl(merged.url, merged.payload),
  }
}

/** Both changes to what a hook is limited to. An empty list means all, which can't be put together with single ones. */
function mergeFilters({ base, mine, theirs }: Sides<WebhookSettings>) {
  const [before = [], edited = [], now = []] = [base, mine, theirs].map(({ filter }) =>
    Array.isArray(filter) ? filter : [],
  )
  const merged = keepTicks(before, edited, now)
  return [before, edited, now, merged].every(list => list.length) ? merged : undefined
}

/** A hook as an agent lists it once it has taken these settings. */
export const recordOf = (hook: WebhookRecord, settings: WebhookSettings): WebhookRecord => ({
  ...hook,
  ...settings,
  headers: JSON.stringify(settings.headers),
})

/** A saved hook in its form: a payload that was saved as it was typed stays as it was typed. */
export function savedDraft(hook: WebhookRecord, typed: WebhookDraft): WebhookDraft {
  const saved = draftOf(hook)
  return settingsOf(typed).payload === hook.payload ? { ...saved, payload: typed.payload } : saved
}

export const targetOf = ({ event, category, filter_type }: WebhookDraft): WebhookTarget => ({
  event,
  category,
  filter_type,
})
