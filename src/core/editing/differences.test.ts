import { expect, it } from 'vitest'
import { differingPaths, mergeEdits } from './differences'

it.each([
  ['a number and its digits', { port: 2302 }, { port: '2302' }, ['port']],
  ['an absent member and one without a value', {}, { name: undefined }, []],
  ['null and an empty object', { probe: null }, { probe: {} }, ['probe']],
  ['lists in another order', { paths: ['a', 'b'] }, { paths: ['b', 'a'] }, ['paths']],
  [
    'members at any depth',
    { process: { ports: { game: 1, query: 2 } }, old: 1 },
    { process: { ports: { game: 1, query: 3 } }, new: 1 },
    ['process.ports.query', 'old', 'new'],
  ],
  ['integers beyond what a number holds', { mask: 2n ** 63n }, { mask: 2n ** 63n + 1n }, ['mask']],
])('compares %s', (_, before, after, paths) => {
  expect(differingPaths(before, after)).toEqual(paths)
})

it('lays edits over what somebody else has changed meanwhile', () => {
  const before = { name: 'old', wipe: { enabled: true, flag: 'full' }, paths: ['a'] }
  const edited = { name: 'old', wipe: { enabled: true, flag: 'world' }, paths: ['a', 'b'] }
  const now = { name: 'new', wipe: { enabled: false, flag: 'full' }, paths: ['a'], since: 1 }
  expect(mergeEdits(now, before, edited)).toEqual({
    ...{ name: 'new', wipe: { enabled: false, flag: 'world' }, paths: ['a', 'b'], since: 1 },
  })
})
