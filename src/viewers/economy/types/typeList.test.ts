/*
 * Checks filtering and sorting on three entries whose ids are their positions, and the handing out
 * of table lines on bare ids.
 */
import { expect, it } from 'vitest'
import { newTypeDefaults, type EconomyType } from './economyType'
import { assignLines, filterTypes, sortTypes, type SortKey } from './typeList'

const types = (
  [
    { name: 'banana', nominal: 5, category: 'food', usage: ['Farm'] },
    { name: 'AKM', nominal: 10, category: 'weapons', usage: ['Military'], value: ['Tier4'] },
    { name: 'Apple', nominal: 5, category: 'food', usage: ['Farm', 'Town'] },
  ] as Partial<EconomyType>[]
).map((item, id) => ({ id, item: { ...newTypeDefaults(), ...item } }))

const all = { search: '', category: '', usage: '', value: '' }
const idsOf = (entries: { id: number }[]) => entries.map(({ id }) => id)

it.each([
  [{ search: ' a' }, [0, 1, 2]],
  [{ search: 'APP' }, [2]],
  [{ category: 'food', usage: 'Town' }, [2]],
  [{ value: 'Tier4' }, [1]],
])('%j finds %j', (filter, ids) => expect(idsOf(filterTypes(types, { ...all, ...filter }))).toEqual(ids))

// Entries 0 and 2 both have nominal 5, so 0 stays before 2 in either direction.
it.each<[SortKey, boolean, number[]]>([
  ['name', false, [1, 2, 0]],
  ['nominal', false, [0, 2, 1]],
  ['nominal', true, [1, 0, 2]],
])('by %s, descending %s, the order is %j', (key, descending, ids) =>
  expect(idsOf(sortTypes(types, key, descending))).toEqual(ids),
)

it('leaves an entry its table line while others come and go', () => {
  const before = assignLines([7, 8, 9])
  expect([...assignLines([1, 9, 2, 3], before)]).toEqual([
    [1, 0],
    [9, 2],
    [2, 1],
    [3, 3],
  ])
  const moved = [9, 1, 7, 8]
  expect([...assignLines(moved, before, true).values()]).toEqual([0, 1, 2, 3]) // no line moves
})
