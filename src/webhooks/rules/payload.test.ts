import { afterEach, expect, it, vi } from 'vitest'
import { buildTestBody, openStoredPayload, payloadCheck, preparePayloadForSave } from './payload'
import { buildPayloadPreview, buildWildcardSampleEvent, fillPlaceholders } from './placeholders'

const generic = { isWildcard: false, isDiscord: false }
const discord = { isWildcard: false, isDiscord: true }
const options = { serverIds: ['$& alpha'] }

afterEach(() => vi.unstubAllEnvs())

it('fills what it knows, literally, and leaves the rest', () => {
  expect(fillPlaceholders('{{server}} on {{ server }} and {{nosuch}}, {{server_id}}', options)).toBe(
    '$& alpha on {{ server }} and {{nosuch}}, example_server',
  )
  const now = new Date('2024-05-01T10:34:56Z')
  expect(fillPlaceholders('{{date}} {{date_iso}}', { now })).toBe('1714559696 2024-05-01T10:34:56.000Z')
})

it.each([
  ['Europe/Helsinki', '2024-05-01T13:34:56+03:00'],
  ['America/St_Johns', '2024-05-01T08:04:56-02:30'],
  ['UTC', '2024-05-01T10:34:56+00:00'],
])('writes the local time of %s with its distance from UTC', (zone, local) => {
  vi.stubEnv('TZ', zone)
  const sample = buildWildcardSampleEvent({ now: new Date('2024-05-01T10:34:56Z') })
  expect(sample).toMatchObject({ date_iso: local, date_iso_utc: '2024-05-01T10:34:56Z' })
  expect(Object.keys(sample).join()).toBe('date,date_iso,date_iso_utc,server,event,category,context')
})

it.each([
  ['', generic, 'empty'],
  ['{}', generic, 'valid-json'],
  ['{"count": {{server_count}}}', generic, 'valid-text'],
  ['{"count": {{server_count}}}', discord, 'discord-requires-json'],
  ['   ', generic, 'json-syntax-error'],
  ['{"content":" "}', discord, 'discord-missing-content'],
  ['   ', { isWildcard: true, isDiscord: true }, 'wildcard'],
])('checks "%s"', (payload, kind, type) => expect(payloadCheck(payload, kind).type).toBe(type))

it('fills the texts of a message to Discord at any depth, and leaves other documents alone', () => {
  const payload = '{"{{server}}":[{"text":"{{server}}"}],"count":1.0}'
  expect(buildPayloadPreview(payload, { ...options, isDiscord: true })).toEqual({
    '{{server}}': [{ text: '$& alpha' }],
    count: 1,
  })
  expect(buildPayloadPreview(payload, { ...options, isDiscord: false })).toBe(
    '{\n  "{{server}}": [\n    {\n      "text": "{{server}}"\n    }\n  ],\n  "count": 1.0\n}',
  )
})

it.each([
  ['{\n  "id": 12345678901234567890,\n  "a": 1.0\n}', '{"id":12345678901234567890,"a":1.0}'],
  ['two\nlines', 'two\nlines'],
])('stores and tests %j', (payload, stored) => {
  const url = 'https://hooks.example/a'
  expect(preparePayloadForSave(payload, url, generic)).toEqual({
    payload: stored,
    url,
  })
  expect(buildTestBody(payload, generic, options)).toBe(stored)
  expect(openStoredPayload(stored)).toBe(payload)
})

it('tests a text as its preview shows it', () =>
  expect(buildTestBody('{"up": {{server}}}', generic, options)).toBe('{"up": $& alpha}'))

it.each([
  ['Line one\\nline two', 'Line one\nline two'],
  ['{{server}}\\nis up', '{{server}}\nis up'],
  ['{"text": "a\\nb", "count": {{server_count}}}', '{"text": "a\\nb", "count": {{server_count}}}'],
])('opens %s without harming a template', (stored, shown) => expect(openStoredPayload(stored)).toBe(shown))
