/*
 * Checks how subitem ids are read from the many shapes in which agents write them, and how an
 * item's state and its chosen subitems are told from such data.
 */
import { expect, it } from 'vitest'
import { isItemDownloaded, isUnregisteredModReply } from '@/core/mods/modReply'
import { enabledSubitemsFromMetadata, extractSubitems, parseSubitemList } from './subitems'

// In the third row 42 is dropped as a mere number, and the second `A` as a duplicate once blanks
// are trimmed.
it.each([
  ['A; B,C\nD', ['A', 'B', 'C', 'D']],
  ['123;Foo', ['Foo']],
  [[' A ', 42, '', 'A'], ['A']],
  ['["X","Y","X"]', ['X', 'Y']],
  ['[broken', []],
  [{ A: 1 }, []],
  [undefined, []],
])('reads the mod ids in %j', (value, ids) => expect(parseSubitemList(value)).toEqual(ids))

// An empty `subitems` doesn't end the search, so `mod_ids` is still found. Metadata counts only
// when it is written as a list, which plain `Foo` isn't.
it.each([
  [{ parameters: { details: { subitems: '', mod_ids: 'Foo;Bar' } } }, ['Foo', 'Bar']],
  [{ parameters: { details: '{"SubItems":["Foo"]}' } }, ['Foo']],
  [{ details: { metadata: '["Foo"]' } }, ['Foo']],
  [{ parameters: { details: { metadata: 'Foo' } } }, []],
  [{ parameters: { subitems: ['Foo'] } }, ['Foo']],
  [{ subitems: ['Foo'] }, ['Foo']],
  ['no reply', []],
])('finds them in the answer %j', (reply, ids) => expect(extractSubitems(reply)).toEqual(ids))

it('tells an item that is there from one that the agent doesn’t know', () => {
  const there = ['yes', 2, '1', true].map(downloaded =>
    isItemDownloaded({ parameters: { details: { downloaded } } }),
  )
  expect(there).toEqual([false, false, true, true])
  expect(isUnregisteredModReply({ error: 'Unknown-Mod' })).toBe(true)
  expect(isUnregisteredModReply({ error: 'x', details: 'The mod is absent from the database' })).toBe(true)
  expect(isUnregisteredModReply({ error: 'expired' })).toBe(false)
})

// An empty list is a choice, so nothing is on; missing or unreadable metadata is none, so all are
// on. `Z` is dropped because the item doesn't carry it, and the chosen order is kept.
it.each([
  ['["A","Z"]', ['A']],
  [
    ['B', 'A'],
    ['B', 'A'],
  ],
  ['[]', []],
  ['not JSON', ['A', 'B']],
  [undefined, ['A', 'B']],
])('of A and B the metadata %j has on %j', (metadata, on) =>
  expect(enabledSubitemsFromMetadata({ mod_id: 1, metadata }, ['A', 'B'])).toEqual(on),
)
