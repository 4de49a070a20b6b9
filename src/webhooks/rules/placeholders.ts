import { findJsonFault, indentJson } from '@/core/values/printJson'

/** What previews and tests put in place of a placeholder that isn't about the agent's own servers and games. */
export const SAMPLE_PLACEHOLDER_VALUES = {
  user: 'example',
  ip_address: '127.0.0.1',
  session: 'example_session',
  reason: 'example',
  mod: 'Example Mod',
  mod_id: '123ABC',
  server: 'example_server',
  server_id: 'example_server',
  title: 'example_title',
  instance_id: 'example_instance',
  application: 'example_application',
  username: 'example',
  user_space: 'example_us',
  user_space_id: 'example_us',
  user_space_username: 'us_example',
  user_space_home: 'us_example',
  user_space_password: 'dummy_credential',
  action: 'connected',
}

export type PlaceholderValues = Record<string, string | number>

export interface PlaceholderOptions {
  serverIds?: readonly string[]
  supportedTitles?: readonly string[]
  event?: string | null
  now?: Date
}

const unixSeconds = (date: Date) => Math.floor(date.getTime() / 1000)

export function buildPlaceholderValues({
  serverIds = [],
  supportedTitles = [],
  event,
  now = new Date(),
}: PlaceholderOptions = {}): PlaceholderValues {
  return {
    ...SAMPLE_PLACEHOLDER_VALUES,
    server: serverIds[0] ?? SAMPLE_PLACEHOLDER_VALUES.server,
    title: supportedTitles[0] ?? SAMPLE_PLACEHOLDER_VALUES.title,
    event: event || 'example.event',
    date: unixSeconds(now),
    date_iso: now.toISOString(),
    date_iso_utc: now.toISOString(),
  }
}

/** Replaces every known placeholder, such as "{{server}}". What isn't a text comes back as it is. */
export const fillPlaceholders = <Value>(value: Value, options?: PlaceholderOptions) =>
  fill(value, buildPlaceholderValues(options))

function fill<Value>(value: Value, values: PlaceholderValues): Value {
  if (typeof value !== 'string') return value
  return value.replace(/\{\{(\w+)\}\}/g, (found, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : found,
  ) as Value
}

/** The same for every text in a JSON document, but for the names of members. */
export function fillPlaceholdersDeep<Document>(document: Document, options?: PlaceholderOptions): Document {
  const values = buildPlaceholderValues(options)
  function fillAll(part: unknown): unknown {
    if (Array.isArray(part)) return part.map(fillAll)
    if (typeof part !== 'object' || part === null) return fill(part, values)
    return Object.fromEntries(Object.entries(part).map(([name, member]) => [name, fillAll(member)]))
  }
  return fillAll(document) as Document
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Without milliseconds: in UTC with a "Z", else in local time with its distance from UTC. */
export function formatIsoTimestamp(date: Date, isUtc: boolean): string {
  const eastMinutes = isUtc ? 0 : -date.getTimezoneOffset()
  const shifted = new Date(date.getTime() + eastMinutes * 60_000)
  const text = shifted.toISOString().slice(0, 19)
  if (isUtc) return `${text}Z`
  const distance = Math.abs(eastMinutes)
  const sign = eastMinutes < 0 ? '-' : '+'
  return `${text}${sign}${twoDigits(Math.floor(distance / 60))}:${twoDigits(distance % 60)}`
}

interface SampleOptions {
  now?: Date
  entity?: string
  serverIds?: readonly string[]
  fields?: Record<string, unknown>
  event?: string
  category?: string
}

/** The body that agents build for a hook that listens to all events. */
export function buildWildcardSampleEvent({
  now = new Date(),
  serverIds = [],
  entity = serverIds[0] ?? SAMPLE_PLACEHOLDER_VALUES.server,
  fields = { server: entity },
  event = 'server.started',
  category = 'server',
}: SampleOptions = {}) {
  return {
    date: unixSeconds(now),
    date_iso: formatIsoTimestamp(now, false),
    date_iso_utc: formatIsoTimestamp(now, true),
    ...fields,
    event,
    category,
    context: { entity },
  }
}

interface PreviewOptions extends PlaceholderOptions {
  isDiscord: boolean
}

/** What a payload looks like when it is delivered: a message to Discord, a text, or null without any. */
export function buildPayloadPreview(
  payload: string | null | undefined,
  { isDiscord, ...options }: PreviewOptions,
): unknown {
  if (!payload) return null
  if (findJsonFault(payload) !== undefined) return fillPlaceholders(payload, options)
  return isDiscord ? fillPlaceholdersDeep(JSON.parse(payload), options) : indentJson(payload)
}

/** The text of the example for all events, and of any other preview that isn't a text already. */
export const printPreview = (preview: unknown) =>
  typeof preview === 'string' ? preview : JSON.stringify(preview, null, 2)
