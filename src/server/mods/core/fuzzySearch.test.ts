import { expect, it } from 'vitest'
import { filterByFuzzyQuery } from './fuzzySearch'

const mods = [
  ['1559212036', 'Trader Mod Reloaded', '@Trader'],
  ['1564026768', 'Base Building Plus', '@BBP-Tools'],
  ['local', undefined, 'Map-Expansion-Core'],
  ['', undefined, null],
]

it.each([
  ['  ', [0, 1, 2, 3]],
  ['base tools', [1]], // each word in a field of its own
  ['tmr', [0]], // letters in order
  ['rmt', []],
  ['expansoin', [2]], // two letters exchanged
  ['trsder', [0]],
  ['trxxer', []],
  ['2036', [0]],
])('"%s" finds %j', (query, found) => {
  expect(filterByFuzzyQuery(mods, query, fields => fields).map(mod => mods.indexOf(mod))).toEqual(found)
})
