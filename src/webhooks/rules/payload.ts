import { compactJson, findJsonFault, indentJson } from '@/core/values/printJson'
import { discordDeliveryUrl } from './discordAddress'
import { validateDiscordPayload, type DiscordFault } from './discordMessage'
import {
  buildPayloadPreview,
  buildWildcardSampleEvent,
  fillPlaceholders,
  printPreview,
  type PlaceholderOptions,
} from './placeholders'
import { WILDCARD_PAYLOAD } from './webhookRecord'

interface HookKind {
  isWildcard: boolean
  isDiscord: boolean
}

/** The key of a fault stands below `validation` among the texts of a form. */
type PayloadFault =
  | { key: 'discord.requiresJson' | `discord.${Exclude<DiscordFault, 'invalidColor'>}`; params?: undefined }
  | { key: 'discord.invalidColor'; params: { index: number } }
  | { key: 'json.invalid'; params: { error: string } }

export type PayloadCheckResult =
  | { isValid: true; type: 'wildcard' | 'empty' }
  | { isValid: true; type: 'valid-json'; parsed: unknown }
  | { isValid: true; type: 'valid-text'; text: string }
  | { isValid: false; type: string; error: PayloadFault }

/** Whether a hook may be saved with this payload. */
export function payloadCheck(
  payload: string | null | undefined,
  { isWildcard, isDiscord }: HookKind,
): PayloadCheckResult {
  if (isWildcard) return { isValid: true, type: 'wildcard' }
  if (!payload) return { isValid: true, type: 'empty' }

  const fault = findJsonFault(payload)
  if (fault !== undefined) {
    if (!payload.trim())
      return {
        isValid: false,
        type: 'json-syntax-error',
        error: { key: 'json.invalid', params: { error: fault } },
      }
    return isDiscord
      ? { isValid: false, type: 'discord-requires-json', error: { key: 'discord.requiresJson' } }
      : { isValid: true, type: 'valid-text', text: payload }
  }
  const parsed: unknown = JSON.parse(payload)
  const result = isDiscord ? validateDiscordPayload(parsed) : undefined
  if (result && !result.isValid) {
    const error = { key: `discord.${result.errorKey}`, params: result.errorParams } as PayloadFault
    return { isValid: false, type: result.type, error }
  }
  return { isValid: true, type: 'valid-json', parsed }
}

/** What is stored: JSON without white space, any other text as it was typed. */
export function preparePayloadForSave(
  payload: string,
  url: string,
  { isWildcard }: Pick<HookKind, 'isWildcard'>,
) {
  if (isWildcard) return { payload: WILDCARD_PAYLOAD, url }
  if (findJsonFault(payload) !== undefined) return { payload, url }
  const compact = compactJson(payload)
  return { payload: compact, url: discordDeliveryUrl(url, compact) }
}

/** JSON, or a template of it whose placeholders stand for numbers and the like. */
const looksLikeJson = (text: string) => /^\s*(\[|\{(?!\{))/.test(text)

/** A stored payload as a form shows it. Plain texts may hold their line breaks as "\n". */
export function openStoredPayload(payload: unknown): string {
  if (typeof payload !== 'string') return ''
  if (findJsonFault(payload) === undefined) return indentJson(payload)
  return looksLikeJson(payload) ? payload : payload.replaceAll('\\n', '\n')
}

/** What a test posts: the stored form of the payload, and to Discord one that its rules accept. */
export function buildTestBody(
  payload: string | null | undefined,
  { isWildcard, isDiscord }: HookKind,
  options: PlaceholderOptions,
): string {
  if (isWildcard) return printPreview(buildWildcardSampleEvent({ serverIds: options.serverIds }))
  const text = payload ?? ''
  if (isDiscord) {
    const preview = buildPayloadPreview(text, { ...options, isDiscord })
    return typeof preview === 'string' ? preview : JSON.stringify(preview)
  }
  return findJsonFault(text) === undefined ? compactJson(text) : fillPlaceholders(text, options)
}
