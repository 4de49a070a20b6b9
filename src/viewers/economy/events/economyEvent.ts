import type { EconomyKind } from '../economyFile'
import { append, readCount, readFlags, writeCount, writeFlags } from '../fields'
import { childOf, removeChild, setText, textOf, type XmlElement } from '../xml'

/** Something that the game lets happen again and again. Times are in seconds, radii in metres. */
export interface EconomyEvent extends Record<EventNumber, number> {
  name: string
  flags: Record<EventFlag, number>
  /** One of `EVENT_POSITIONS`, or what the file says instead. */
  position: string
  /** One of `EVENT_LIMITS`, or what the file says instead. */
  limitType: string
  /** The event that follows; "" for none. */
  secondary: string
}

/** What a file means that leaves them out, in the order in which they are written. */
const usualNumbers = {
  nominal: 0,
  min: 0,
  max: 0,
  lifetime: 0,
  restock: 0,
  saferadius: 0,
  distanceradius: 0,
  cleanupradius: 0,
  active: 1,
}
const usualFlags = { deletable: 0, init_random: 0, remove_damaged: 0 }

export type EventNumber = keyof typeof usualNumbers
export type EventFlag = keyof typeof usualFlags

const numberNames = Object.keys(usualNumbers) as EventNumber[]
export const EVENT_FLAGS = Object.keys(usualFlags) as EventFlag[]
export const EVENT_POSITIONS = ['fixed', 'random', 'player']
export const EVENT_LIMITS = ['child', 'parent', 'mixed', 'custom', 'global']

/** The text of a child or, in older files, its attribute `type`. A listed value of either comes first. */
function readChoice(element: XmlElement, tag: string, listed: readonly string[]): string {
  const child = childOf(element, tag)
  const given = [textOf(child), child?.attributes.get('type')]
  return given.find(text => text && listed.includes(text)) ?? given.find(text => text) ?? listed[0]!
}

function writeChoice(element: XmlElement, tag: string, value: string, listed: readonly string[]) {
  const child = childOf(element, tag) ?? append(element, tag)
  if (!listed.includes(value) && value === readChoice(element, tag, listed)) return
  child.attributes.delete('type')
  setText(child, value)
}

export const eventsFile: EconomyKind<EconomyEvent> = {
  root: 'events',
  tag: 'event',
  read: element => ({
    name: element.attributes.get('name') ?? '',
    ...(Object.fromEntries(
      numberNames.map(name => [name, readCount(element, name, usualNumbers[name])]),
    ) as Record<EventNumber, number>),
    flags: readFlags(element, usualFlags),
    position: readChoice(element, 'position', EVENT_POSITIONS),
    limitType: readChoice(element, 'limit', EVENT_LIMITS),
    secondary: textOf(childOf(element, 'secondary')),
  }),
  write(element, event, isNew) {
    for (const name of numberNames) writeCount(element, name, event[name], usualNumbers[name], isNew)
    writeFlags(element, event.flags, usualFlags, isNew)
    writeChoice(element, 'position', event.position, EVENT_POSITIONS)
    writeChoice(element, 'limit', event.limitType, EVENT_LIMITS)

    const secondary = event.secondary.trim()
    const child = childOf(element, 'secondary')
    if (secondary) setText(child ?? append(element, 'secondary'), secondary)
    else removeChild(element, child)
  },
}

export const newEventDefaults = (): EconomyEvent => ({
  name: '',
  nominal: 0,
  min: 0,
  max: 0,
  lifetime: 900,
  restock: 0,
  saferadius: 0,
  distanceradius: 500,
  cleanupradius: 200,
  active: 1,
  flags: { ...usualFlags },
  position: 'fixed',
  limitType: 'child',
  secondary: '',
})
