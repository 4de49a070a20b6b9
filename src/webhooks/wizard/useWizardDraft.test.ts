import { expect, it } from 'vitest'
import { useWizardDraft } from './useWizardDraft'

const sources = {
  definitions: [
    { event: '*', category: '*' },
    { event: 'server.started', category: 'server' },
  ],
  serverIds: [],
  supportedTitles: [],
}

it('starts with the JSON that it shows as chosen', () => {
  const hook = useWizardDraft(() => sources)
  hook.chooseKind('other')
  expect([hook.hasPayload.value, hook.record()]).toMatchObject([true, { event: 'server.started' }])
})

it('has the usual payload ready when another event takes the place of all events', () => {
  const hook = useWizardDraft(() => sources)
  hook.chooseKind('other')
  hook.choosePayloadType('wildcard')
  expect(hook.record()).toMatchObject({ event: '*', payload: '{}' })

  hook.chooseEvent('server.started')
  expect(hook.record().payload).toMatch(/^\{"message":"Server/)
  hook.choosePayloadType('wildcard')
  hook.choosePayloadType('text')
  expect(hook.payloadType.value).toBe('text')
})

it.each([
  [['wildcard', 'text'], /^Server/, 'text/plain'],
  [['text', 'wildcard', 'json'], /^\{"message"/, 'application/json'],
  [['text', '*'], /^\{\}$/, 'application/json'],
  [['text', '*', 'server.started'], /^Server/, 'text/plain'],
])('of the choices %j, the last one decides what is sent', (choices, payload, type) => {
  const hook = useWizardDraft(() => sources)
  hook.chooseKind('other')
  for (const choice of choices)
    if (choice === 'json' || choice === 'text' || choice === 'wildcard') hook.choosePayloadType(choice)
    else hook.chooseEvent(choice)
  expect(hook.record()).toMatchObject({
    payload: expect.stringMatching(payload),
    headers: { 'Content-Type': type },
  })
})

it('gives back what was typed before all events', () => {
  const hook = useWizardDraft(() => sources)
  hook.chooseKind('other')
  hook.choosePayloadType('text')
  hook.change({ payload: '{ "typed": 1 }' })
  hook.choosePayloadType('wildcard')
  hook.choosePayloadType('text')
  expect(hook.record()).toMatchObject({
    event: 'server.started',
    payload: '{ "typed": 1 }',
    headers: { 'Content-Type': 'text/plain' },
  })

  hook.change({ payload: 'own words' })
  hook.choosePayloadType('wildcard')
  hook.choosePayloadType('json') // which they aren't
  expect(hook.hasPayload.value).toBe(true)
})
