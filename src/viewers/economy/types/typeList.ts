import { withName, type Entry } from '../economyFile'
import type { EconomyType, TypeFlag } from './economyType'

export const CATEGORIES = [
  ...['weapons', 'magazines', 'food', 'tools', 'clothes', 'containers', 'vehiclesparts', 'attachments'],
]
export const USAGES = [
  ...['Military', 'Town', 'Village', 'Farm', 'Industrial', 'Coast', 'Hunting', 'Fishing', 'Office', 'School'],
  ...['Medic', 'Police', 'Firefighter', 'Prison', 'ContaminatedArea', 'Lunapark', 'SeasonalEvent'],
]
export const VALUES = ['Tier1', 'Tier2', 'Tier3', 'Tier4']
export const TAGS = ['shelves', 'floor']

export const FLAGS: { flag: TypeFlag; label: string; title: string }[] = [
  {
    flag: 'count_in_cargo',
    label: 'Cargo',
    title: 'Count items inside containers toward the nominal limit',
  },
  {
    flag: 'count_in_hoarder',
    label: 'Hoarder',
    title: 'Count items in player storage (tents, barrels, stashes) toward nominal',
  },
  {
    flag: 'count_in_map',
    label: 'Map',
    title: 'Count items spawned on ground / in buildings toward nominal',
  },
  { flag: 'count_in_player', label: 'Player', title: 'Count items carried by players toward nominal' },
  { flag: 'crafted', label: 'Crafted', title: 'Item is craft-only and will never spawn naturally' },
  { flag: 'deloot', label: 'Deloot', title: 'Dynamic event loot only (helicopter crashes, etc.)' },
]

export type SortKey = 'name' | 'nominal' | 'min' | 'lifetime' | 'restock' | 'cost' | 'category'

interface TypeFilter {
  search: string
  /** "" for all, as in the others. */
  category: string
  usage: string
  value: string
}

export const PAGE_SIZE = 50

export function filterTypes(types: readonly Entry<EconomyType>[], filter: TypeFilter) {
  return withName(types, filter.search).filter(
    ({ item }) =>
      (!filter.category || item.category === filter.category) &&
      (!filter.usage || item.usage.includes(filter.usage)) &&
      (!filter.value || item.value.includes(filter.value)),
  )
}

/** Types that compare equal keep their order in the file. */
export function sortTypes(types: readonly Entry<EconomyType>[], key: SortKey, descending: boolean) {
  const direction = descending ? -1 : 1
  return types
    .map(entry => {
      const value = entry.item[key]
      return { entry, value: typeof value === 'string' ? value.toLowerCase() : value }
    })
    .sort((one, other) => (one.value < other.value ? -direction : one.value > other.value ? direction : 0))
    .map(({ entry }) => entry)
}

/**
 * Which table line shows which entry, in their order. An entry keeps its line, and with it the focus, for as long as it
 * shows, and others take over the lines that became free: new ones cost far more. So does moving them, and for a list in
 * another order (`isAnother`) they stay where they are, whatever entries they had.
 */
export function assignLines(
  ids: readonly number[],
  before: ReadonlyMap<number, number> = new Map(),
  isAnother = false,
) {
  const inOrder = [...before.values()]
  const lineOf = (id: number, at: number) => (isAnother ? inOrder[at] : before.get(id))
  const taken = new Set(ids.flatMap((id, at) => lineOf(id, at) ?? []))
  let next = 0
  const free = () => {
    while (taken.has(next)) next++
    return next++
  }
  return new Map(ids.map((id, at) => [id, lineOf(id, at) ?? free()]))
}
