/*
 * Tables of cases pin down how records are compared, how edits from two sides of a common base are
 * merged, and when an edited list would undo the other side's changes. The rows share no state, so
 * their order doesn't matter.
 */
import { expect, it } from 'vitest'
import { contestedLists, differingPaths, mergeEdits } from './differences'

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
  // The order of the paths counts too: members of `before` come first, then those that only
  // `after` has, hence 'old' ahead of 'new'.
  expect(differingPaths(before, after)).toEqual(paths)
})

it.each([
  [
    'edits over what somebody else has changed meanwhile',
    {
      base: { name: 'old', wipe: { enabled: true, flag: 'full' }, paths: ['a'] },
      mine: { name: 'old', wipe: { enabled: true, flag: 'world' }, paths: ['a', 'b'] },
      theirs: { name: 'new', wipe: { enabled: false, flag: 'full' }, paths: ['a'], since: 1 },
    },
    { name: 'new', wipe: { enabled: false, flag: 'world' }, paths: ['a', 'b'], since: 1 },
  ],
  [
    'members that one side has added or removed',
    {
      base: { pin: null, look: { theme: 'dark', size: 1 }, list: [1], old: true },
      mine: { pin: null, look: { theme: 'light', size: 1 }, list: [1, 2] },
      theirs: { pin: 'new', look: { theme: 'dark', size: 2 }, list: [1], old: true, more: { a: 1 } },
    },
    { pin: 'new', look: { theme: 'light', size: 2 }, list: [1, 2], more: { a: 1 } },
  ],
  [
    'integers beyond what a number holds',
    {
      base: { mine: 2n ** 63n, theirs: 2n ** 63n },
      mine: { mine: 2n ** 63n + 1n, theirs: 2n ** 63n },
      theirs: { mine: 2n ** 63n, theirs: 2n ** 63n + 1n },
    },
    { mine: 2n ** 63n + 1n, theirs: 2n ** 63n + 1n },
  ],
])('merges %s', (_, sides: Parameters<typeof mergeEdits<object>>[0], merged) => {
  expect(mergeEdits(sides)).toEqual(merged)
})

// Order matters as well as content: with "ba" the shared entries read a, b here but b, a there, so
// the list is contested. "abtm" isn't, because it already has the t that was added there; nor is
// "at", whose missing b was removed here.
it.each([
  ['ab', 'abm', 'abt', true],
  ['ab', 'abm', 'a', true],
  ['ab', 'abm', 'ba', true],
  ['ab', 'abtm', 'abt', false],
  ['ab', 'at', 'abt', false],
  ['ab', 'ab', 'abt', false],
  ['ab', 'abm', 'ab', false],
])('of the list %s, %s would undo what %s has become: %s', (...lists) => {
  // Each letter becomes one entry of the list; the slice leaves out the expected result.
  const [base, mine, theirs] = lists.slice(0, 3).map(letters => ({ list: [...String(letters)] }))
  expect(contestedLists({ base, mine, theirs }).length === 1).toBe(lists[3])
})
