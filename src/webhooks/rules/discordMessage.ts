import { isPlainObject } from '@/core/values/isPlainObject'

/** Marks a message that is laid out by its components alone. */
export const DISCORD_COMPONENTS_V2_FLAG = 1 << 15
/** Parts of dialogs: they are newer than the mark and do without it. */
const COMPONENT_TYPES_WITHOUT_V2_FLAG = [18, 19, 21, 22, 23]
const FIRST_TYPE_WITH_V2_FLAG = 9
const HIGHEST_COLOR = 0xffffff

/** What of a component is a text to read, in the order in which it shows. */
const COMPONENT_TEXT_KEYS = ['content', 'label', 'description', 'placeholder'] as const

const FAULTS = {
  missingContent: 'discord-missing-content',
  invalidFlags: 'discord-invalid-flags',
  invalidComponents: 'discord-invalid-components',
  invalidComponent: 'discord-invalid-component',
  componentsV2Exclusive: 'discord-components-v2-exclusive',
  componentsV2RequiresComponents: 'discord-components-v2-missing',
  componentsV2FlagRequired: 'discord-components-v2-flag',
  invalidColor: 'discord-invalid-color',
} as const

export type DiscordFault = keyof typeof FAULTS

export type DiscordValidationResult =
  | { isValid: true; error: null; type: 'valid-json' }
  | {
      isValid: false
      errorKey: DiscordFault
      errorParams?: { index: number }
      type: (typeof FAULTS)[DiscordFault]
    }

const fail = (errorKey: DiscordFault, errorParams?: { index: number }): DiscordValidationResult => ({
  isValid: false,
  errorKey,
  ...(errorParams && { errorParams }),
  type: FAULTS[errorKey],
})

const isGiven = (value: unknown) => value !== undefined && value !== null
const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const isFilledList = (value: unknown) => Array.isArray(value) && value.length > 0

export const usesComponentsV2 = (message: unknown) =>
  isPlainObject(message) &&
  typeof message.flags === 'number' &&
  (message.flags & DISCORD_COMPONENTS_V2_FLAG) !== 0

export const hasDiscordMessageBody = (message: unknown) =>
  isPlainObject(message) &&
  (isText(message.content) ||
    isFilledList(message.embeds) ||
    isFilledList(message.components) ||
    isPlainObject(message.poll))

const needsFlag = (type: unknown) =>
  Number.isInteger(type) &&
  (type as number) >= FIRST_TYPE_WITH_V2_FLAG &&
  !COMPONENT_TYPES_WITHOUT_V2_FLAG.includes(type as number)

export const needsComponentsV2Flag = (components: unknown): boolean =>
  Array.isArray(components) &&
  components.some(
    component =>
      isPlainObject(component) &&
      (needsFlag(component.type) ||
        needsComponentsV2Flag(component.components) ||
        (isGiven(component.accessory) && needsComponentsV2Flag([component.accessory]))),
  )

/** The first fault, from the outside inwards and from the top down. */
export function validateComponentTree(components: unknown): DiscordFault | undefined {
  if (!Array.isArray(components)) return 'invalidComponents'
  for (const component of components) {
    if (!isPlainObject(component) || !Number.isInteger(component.type)) return 'invalidComponent'
    const { components: nested, accessory } = component
    const fault =
      (isGiven(nested) && validateComponentTree(nested)) ||
      (isGiven(accessory) && validateComponentTree([accessory]))
    if (fault) return fault
  }
  return undefined
}

/** What Discord would refuse a message for, as far as its rules are known here; the first fault counts. */
export function validateDiscordPayload(message: unknown): DiscordValidationResult {
  if (!isPlainObject(message)) return fail('missingContent')
  const { flags, components, embeds, content, poll } = message
  if (isGiven(flags) && !Number.isInteger(flags)) return fail('invalidFlags')

  const treeFault = components === undefined ? undefined : validateComponentTree(components)
  if (treeFault) return fail(treeFault)

  if (usesComponentsV2(message)) {
    if (isText(content) || isFilledList(embeds) || isPlainObject(poll)) return fail('componentsV2Exclusive')
    if (!isFilledList(components)) return fail('componentsV2RequiresComponents')
  } else {
    if (needsComponentsV2Flag(components)) return fail('componentsV2FlagRequired')
    if (!hasDiscordMessageBody(message)) return fail('missingContent')
  }

  const place = Array.isArray(embeds) ? embeds.findIndex(embed => hasWrongColor(embed?.color)) : -1
  return place < 0
    ? { isValid: true, error: null, type: 'valid-json' }
    : fail('invalidColor', { index: place + 1 })
}

const hasWrongColor = (color: unknown) =>
  isGiven(color) && !(typeof color === 'number' && color >= 0 && color <= HIGHEST_COLOR)

/** The texts of a message's components, as its preview lists them. */
export function collectComponentTexts(components: unknown): string[] {
  if (!Array.isArray(components)) return []
  return components.filter(isPlainObject).flatMap(component => {
    const items = Array.isArray(component.items) ? component.items : []
    const own = [...COMPONENT_TEXT_KEYS.map(key => component[key]), ...items.map(item => item?.description)]
    return [
      ...own.filter(isText),
      ...collectComponentTexts(component.components),
      ...collectComponentTexts([component.accessory]),
    ]
  })
}
