import type { EconomyKind } from '../economyFile'
import { numberIn } from '../fields'
import { childrenOf, newElement, removeChild, type XmlElement } from '../xml'

/** What items of one class spawn with. */
export interface SpawnableType {
  name: string
  attachments: SpawnGroup[]
  cargo: SpawnGroup[]
}

type GroupKind = 'attachments' | 'cargo'

interface Spawn {
  /** From 0 to 1. */
  chance: number
  /** How the file writes the chance. */
  chanceStr?: string
  /** Where it was read from, with its preset and whatever else it carries; none for a new one. */
  element?: XmlElement
}

export interface SpawnGroup extends Spawn {
  items: SpawnItem[]
}

export interface SpawnItem extends Spawn {
  name: string
}

const CERTAIN = '1.0'

/** What is no number means always. */
const chanceIn = (text: string) => numberIn(text, 1)

function readSpawn(element: XmlElement) {
  const chanceStr = element.attributes.get('chance') ?? CERTAIN
  return { element, chance: chanceIn(chanceStr), chanceStr }
}

const readGroups = (element: XmlElement, kind: GroupKind): SpawnGroup[] =>
  childrenOf(element, kind).map(group => ({
    ...readSpawn(group),
    items: childrenOf(group, 'item').map(item => ({
      ...readSpawn(item),
      name: item.attributes.get('name') ?? '',
    })),
  }))

/** The children of one tag become those of the list; new ones come last. */
function writeSpawns<One extends Spawn>(
  parent: XmlElement,
  tag: string,
  spawns: readonly One[],
  write: (element: XmlElement, spawn: One) => void,
) {
  for (const child of childrenOf(parent, tag))
    if (!spawns.some(({ element }) => element === child)) removeChild(parent, child)
  for (const spawn of spawns) {
    const element = spawn.element ?? newElement(tag)
    if (!spawn.element) parent.children.push(element)
    write(element, spawn)
    element.attributes.set('chance', formatChance(spawn.chance, spawn.chanceStr))
  }
}

function writeGroups(element: XmlElement, kind: GroupKind, groups: readonly SpawnGroup[]) {
  writeSpawns(element, kind, groups, (group, { items }) =>
    writeSpawns(group, 'item', items, ({ attributes }, { name }) => {
      if (name !== attributes.get('name')) attributes.set('name', name.trim())
    }),
  )
}

export const spawnableTypesFile: EconomyKind<SpawnableType> = {
  root: 'spawnabletypes',
  tag: 'type',
  read: element => ({
    name: element.attributes.get('name') ?? '',
    attachments: readGroups(element, 'attachments'),
    cargo: readGroups(element, 'cargo'),
  }),
  write(element, { attachments, cargo }) {
    writeGroups(element, 'attachments', attachments)
    writeGroups(element, 'cargo', cargo)
  },
}

/** A chance that didn't change keeps its text; another has two decimals where these are exact. */
export function formatChance(chance: number, text = ''): string {
  if (text && Math.abs(chanceIn(text) - chance) < 1e-9) return text
  const short = chance.toFixed(2)
  return Number(short) === chance ? short : String(chance)
}
