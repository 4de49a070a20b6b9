import { expect, it } from 'vitest'
import type { WebhookEvent } from '@/core/protocol/webhooks'
import {
  draftOf,
  mergeHooks,
  newWebhookDraft,
  recordOf,
  savedDraft,
  settingsOf,
  targetOf,
  typedSettingsOf,
  withEvent,
  type WebhookDraft,
} from './webhookDraft'
import { categoryForEvent, headersOf } from './webhookRecord'

const definitions: WebhookEvent[] = [
  { event: '*', category: '*' },
  { event: 'server.started', category: 'server', filter_type: 'server', allow_filter: true },
  { event: 'server.stopped', category: 'server', filter_type: 'server', allow_filter: true },
  { event: 'mod.updated', filter_type: 'title', allow_filter: true },
  { event: 'session.begin', filter_type: '' },
]
const choose = (...events: string[]) =>
  events.reduce<WebhookDraft>((draft, event) => withEvent(draft, event, definitions), {
    ...newWebhookDraft(),
    url: ' https://hooks.example/a ',
    payload: '{ "a": 1 }',
    filter: ['alpha'],
    filter_type: 'server',
  })

it('gives the payload back that was typed before all events were chosen', () => {
  const all = choose('*', '*')
  expect(settingsOf(all)).toMatchObject({
    url: 'https://hooks.example/a',
    payload: '{}',
    filter: [],
    headers: { 'Content-Type': 'application/json' },
  })
  expect(targetOf(all)).toEqual({ event: '*', category: '*', filter_type: '' })
  expect(settingsOf(withEvent(all, 'server.started', definitions)).payload).toBe('{"a":1}')
})

it('keeps a filter only for events that take the same kind', () => {
  expect(choose('server.started', 'server.stopped').filter).toEqual(['alpha'])
  expect(choose('mod.updated').filter).toEqual([])
  expect(choose('session.begin')).toMatchObject({ filter: [], category: 'agent', filter_type: '' })
})

it.each([
  ['session.begin', 'agent'],
  ['mod.updated', 'title'],
  ['backup.done', 'default'],
  ['constructor', 'default'],
])('files %s under %s', (event, category) => expect(categoryForEvent(event)).toBe(category))

it('sends named headers only, and of two the later one', () => {
  const rows = [
    { key: '', value: 'x' },
    { key: 'X-Team', value: 'day' },
    { key: 'X-Team ', value: ' night' },
  ]
  expect(headersOf(rows)).toEqual({ 'X-Team': 'night' })
})

it('opens a stored hook without harming it', () => {
  const stored = {
    id: 1,
    event: 'server.started',
    headers: '{"Content-Type":"text/plain"}',
    payload: '{"a":1.0}',
    retry: 1,
  }
  const draft = draftOf({ ...stored, filter: 'free text' })
  expect(settingsOf(draft)).toMatchObject({
    headers: { 'Content-Type': 'text/plain' },
    payload: '{"a":1.0}',
    filter: 'free text',
    retry: true,
  })
  expect(draftOf({ ...stored, headers: 'damaged' }).headerRows).toEqual([])
  const all = draftOf({ id: 2, event: '*', category: '*', headers: '{"content-type":"text/plain"}' })
  expect(all.headerRows).toEqual([{ key: 'content-type', value: 'text/plain' }])
})

it('puts edits on top of what a hook has become, each header by itself', () => {
  const url = 'https://discord.com/api/webhooks/1/a'
  const hook = {
    id: 1,
    event: 'server.started',
    url,
    headers: '{"A":"1","B":"1"}',
    payload: '{"content":"up"}',
  }
  const components = '{ "components": [{ "type": 10 }] }'
  const typed = { ...draftOf(hook), headerRows: [{ key: 'A', value: '2' }], payload: components }
  const now = { ...hook, url: `${url}2`, headers: '{"A":"1","B":"1","C":"1"}' }
  const [base, mine, theirs] = [draftOf(hook), typed, draftOf(now)].map(typedSettingsOf)
  const settings = mergeHooks({ base: base!, mine: mine!, theirs: theirs! })
  expect(settings).toMatchObject({
    url: `${url}2?with_components=true`,
    headers: { A: '2', C: '1' },
    payload: '{"components":[{"type":10}]}',
  })

  const saved = savedDraft(recordOf(now, settings), typed)
  expect(settingsOf(saved)).toEqual(settings)
  expect(saved.payload).toBe(components)
})

// An empty filter means all servers.
it.each([
  [['a'], ['a', 'b'], ['a', 'c'], ['a', 'c', 'b']],
  [['a', 'b'], ['b'], ['a', 'b', 'c'], ['b', 'c']],
  [['a', 'b'], ['a'], ['b'], ['a']],
  [['a'], [], ['a', 'b'], []],
  [[], ['a'], ['b'], ['a']],
  [['a'], ['a'], [], []],
])('of the servers %j, edited to %j and by somebody else to %j, a hook gets %j', (...filters) => {
  const [base, mine, theirs] = filters.map(filter => ({ ...settingsOf(newWebhookDraft()), filter }))
  expect(mergeHooks({ base: base!, mine: mine!, theirs: theirs! }).filter).toEqual(filters[3])
})
