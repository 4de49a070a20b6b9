import { computed, ref, shallowRef } from 'vue'
import { findJsonFault } from '@/core/values/printJson'
import { newWebhookDraft, settingsOf, targetOf, withEvent, type WebhookDraft } from '../rules/webhookDraft'
import { ensureJsonContentTypeRow, isWildcardEvent, type WebhookKind } from '../rules/webhookRecord'
import type { WebhookSources } from '../useWebhookSources'
import type { DiscordTemplate } from './discordTemplates'

export type PayloadType = 'json' | 'text' | 'wildcard'

const DEFAULT_PAYLOADS = {
  json: `{
  "message": "Server {{server}} event: {{event}}",
  "timestamp": "{{date_iso}}",
  "details": {
    "server": "{{server}}",
    "user": "{{user}}"
  }
}`,
  text: 'Server {{server}} alert: {{event}} occurred at {{date_iso}}',
}
const CONTENT_TYPES = { json: 'application/json', text: 'text/plain', wildcard: 'application/json' }

/** What the wizard has gathered so far. Each choice brings along what follows from it. */
export function useWizardDraft(sources: () => WebhookSources) {
  const kind = ref<WebhookKind>()
  const template = shallowRef<DiscordTemplate>()
  const draft = ref(newWebhookDraft())
  const typedAs = ref<'json' | 'text'>('json')

  const payloadType = computed<PayloadType>(() =>
    isWildcardEvent(draft.value.event) ? 'wildcard' : typedAs.value,
  )
  const hasPayload = computed(() => {
    const { payload } = draft.value
    if (payloadType.value === 'wildcard') return true
    return !!payload && (typedAs.value === 'text' || findJsonFault(payload) === undefined)
  })

  const change = (changes: Partial<WebhookDraft>) => (draft.value = { ...draft.value, ...changes })
  const nameContentType = () =>
    change({ headerRows: [{ key: 'Content-Type', value: CONTENT_TYPES[payloadType.value] }] })
  const firstServerEvent = () =>
    sources().definitions.find(({ category }) => category === 'server')?.event ?? ''

  /** Without a payload typed before all events were chosen, another event gets the usual one. */
  function chooseEvent(event: string) {
    const next = withEvent(draft.value, event, sources().definitions)
    draft.value = { ...next, filter: [], payload: next.payload || DEFAULT_PAYLOADS[typedAs.value] }
    nameContentType()
  }

  function chooseKind(chosen: WebhookKind) {
    if (chosen === kind.value) return
    kind.value = chosen
    template.value = undefined
    typedAs.value = 'json'
    const { url } = draft.value
    draft.value = { ...newWebhookDraft(), url, headerRows: ensureJsonContentTypeRow([]) }
    if (chosen === 'other') choosePayloadType('json')
  }

  function chooseTemplate(chosen: DiscordTemplate) {
    template.value = chosen
    change({ payload: JSON.stringify(chosen.payload, null, 2) })
    chooseEvent(chosen.compatibleEvents[0])
  }

  function choosePayloadType(type: PayloadType) {
    if (type === 'wildcard') return chooseEvent('*')
    const isOther = type !== typedAs.value
    typedAs.value = type
    // Brings back what was typed before all events.
    if (payloadType.value === 'wildcard' || !draft.value.event) chooseEvent(firstServerEvent())
    if (isOther || !draft.value.payload) change({ payload: DEFAULT_PAYLOADS[type] })
    nameContentType()
  }

  /** What the agent is asked to create. A plain text goes out as it was typed, also when it looks like JSON. */
  function record() {
    const hook = { ...settingsOf(draft.value), ...targetOf(draft.value) }
    const isText = kind.value === 'other' && payloadType.value === 'text'
    return isText ? { ...hook, payload: draft.value.payload, url: draft.value.url.trim() } : hook
  }

  return {
    kind,
    template,
    draft,
    payloadType,
    hasPayload,
    change,
    chooseEvent,
    chooseKind,
    chooseTemplate,
    choosePayloadType,
    record,
  }
}
