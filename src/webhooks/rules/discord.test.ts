import { expect, it } from 'vitest'
import { discordDeliveryUrl } from './discordAddress'
import { collectComponentTexts, validateDiscordPayload } from './discordMessage'

const V2 = 32_768
const text = { type: 10, content: 'a' }

it.each<[string, unknown, string | undefined]>([
  ['a laid-out message with blank content', { flags: V2, components: [text], content: ' ' }, undefined],
  [
    'a laid-out message with content',
    { flags: V2, components: [text], content: 'x' },
    'componentsV2Exclusive',
  ],
  ['a mark without components', { flags: V2, components: [] }, 'componentsV2RequiresComponents'],
  ['a mark alone', { flags: V2 }, 'componentsV2RequiresComponents'],
  ['a mark as text', { flags: '32768', content: 'x' }, 'invalidFlags'],
  ['a mark with a fraction', { flags: 1.5, content: 'x' }, 'invalidFlags'],
  ['no mark at all', { flags: null, content: 'x' }, undefined],
  ['a new component without the mark', { components: [text] }, 'componentsV2FlagRequired'],
  ['one inside a row', { components: [{ type: 1, components: [{ type: 9 }] }] }, 'componentsV2FlagRequired'],
  ['one as an accessory', { components: [{ type: 2, accessory: { type: 11 } }] }, 'componentsV2FlagRequired'],
  ['parts of dialogs', { components: [{ type: 18 }, { type: 23 }, { type: 8 }] }, undefined],
  ['a type as text', { content: 'x', components: [{ type: '2' }] }, 'invalidComponent'],
  ['an accessory without type', { components: [{ type: 2, accessory: {} }] }, 'invalidComponent'],
  ['nested components that are no list', { components: [{ type: 1, components: {} }] }, 'invalidComponents'],
  ['components that are nothing', { content: 'x', components: null }, 'invalidComponents'],
  ['a list', [{ content: 'x' }], 'missingContent'],
  ['no embeds', { embeds: [] }, 'missingContent'],
  ['a poll', { poll: { question: {} } }, undefined],
  ['a colour as text', { embeds: [{ color: '1' }] }, 'invalidColor'],
  ['no colour', { embeds: [{ color: null }, {}] }, undefined],
  [
    'both faults of a laid-out message',
    { flags: V2, components: [text], embeds: [{ color: -1 }] },
    'componentsV2Exclusive',
  ],
])('judges %s', (_, message, errorKey) => {
  expect(validateDiscordPayload(message)).toMatchObject(errorKey ? { errorKey } : { isValid: true })
})

it('names the embed whose colour is wrong', () => {
  const embeds = [5_763_719, 0, 16_777_216].map(color => ({ color }))
  expect(validateDiscordPayload({ embeds })).toMatchObject({ errorParams: { index: 3 } })
})

it('lists the texts of components in the order in which they show', () => {
  const row = {
    type: 1,
    components: [
      { type: 2, label: 'Go' },
      { type: 3, placeholder: 'Pick' },
    ],
  }
  const section = { type: 9, items: [{ description: 'One' }], accessory: { type: 2, label: 'More' } }
  expect(collectComponentTexts([row, section])).toEqual(['Go', 'Pick', 'One', 'More'])
})

const hook = 'https://discord.com/api/webhooks/1/x'
const message = { components: [text] }
it.each([
  [hook, message, `${hook}?with_components=true`],
  [`${hook}?thread_id=7`, JSON.stringify(message), `${hook}?thread_id=7&with_components=true`],
  [`${hook}?with_components=false`, message, `${hook}?with_components=true`],
  [`${hook}?with_components=true`, message, `${hook}?with_components=true`],
  [`${hook}?with_components=true`, { content: 'x' }, `${hook}?with_components=true`],
  ['discord.com/api/webhooks/1', message, 'discord.com/api/webhooks/1?with_components=true'],
  ['discord.com/a?with_components=true', message, 'discord.com/a?with_components=true'],
  ['https://hooks.example/a', message, 'https://hooks.example/a'],
  [hook, 'no JSON', hook],
])('delivers to %s', (url, payload, delivered) => {
  expect(discordDeliveryUrl(url, payload)).toBe(delivered)
})
