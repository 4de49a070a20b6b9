import type { EconomyKind } from '../economyFile'
import {
  readCount,
  readFlags,
  readName,
  readNames,
  writeCount,
  writeFlags,
  writeName,
  writeNames,
} from '../fields'

/** How often and where items of one class spawn. Times are in seconds. */
export interface EconomyType extends Record<CountName, number | ''> {
  name: string
  flags: Record<TypeFlag, number>
  category: string
  tag: string
  usage: string[]
  /** The tiers of the map. */
  value: string[]
}

/** What a file means that leaves them out, in the order in which they are written. */
const usualCounts = {
  nominal: 0,
  lifetime: 0,
  restock: 0,
  min: 0,
  quantmin: -1,
  quantmax: -1,
  cost: 100,
}
const usualFlags = {
  count_in_cargo: 0,
  count_in_hoarder: 0,
  count_in_map: 1,
  count_in_player: 0,
  crafted: 0,
  deloot: 0,
}

export type CountName = keyof typeof usualCounts
export type TypeFlag = keyof typeof usualFlags

const countNames = Object.keys(usualCounts) as CountName[]

export const typesFile: EconomyKind<EconomyType> = {
  root: 'types',
  tag: 'type',
  read: element => ({
    name: element.attributes.get('name') ?? '',
    ...(Object.fromEntries(
      countNames.map(name => [name, readCount(element, name, usualCounts[name])]),
    ) as Record<CountName, number>),
    flags: readFlags(element, usualFlags),
    category: readName(element, 'category'),
    tag: readName(element, 'tag'),
    usage: readNames(element, 'usage'),
    value: readNames(element, 'value'),
  }),
  write(element, type, isNew) {
    for (const name of countNames) writeCount(element, name, type[name], usualCounts[name], isNew)
    writeFlags(element, type.flags, usualFlags, isNew)
    writeName(element, 'category', type.category)
    writeName(element, 'tag', type.tag)
    writeNames(element, 'usage', type.usage)
    writeNames(element, 'value', type.value)
  },
}

export const newTypeDefaults = (): EconomyType => ({
  name: '',
  nominal: 10,
  lifetime: 14_400,
  restock: 0,
  min: 8,
  quantmin: -1,
  quantmax: -1,
  cost: 100,
  flags: { ...usualFlags },
  category: '',
  tag: '',
  usage: [],
  value: [],
})

/** What is wrong with a type, by field. It is written all the same. */
export function validateType({ name, nominal, min }: EconomyType) {
  const faults: Partial<Record<'name' | CountName, string>> = {}
  if (!name.trim()) faults.name = 'Name is required'
  if (Number(nominal) < 0) faults.nominal = 'Must be >= 0'
  if (Number(min) < 0) faults.min = 'Must be >= 0'
  if (Number(min) > Number(nominal)) faults.min = 'Must be <= nominal'
  return faults
}
