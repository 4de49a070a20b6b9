/*
 * Merges two edits of one record and compares the whole result.
 */
import { expect, it } from 'vitest'
import { mergeEdits } from './mergeEdits'

it('keeps what each side has changed', () => {
  // `mine` lacks `old`, which `theirs` left alone, so the merge yields undefined there and drops
  // the name.
  const base = { pin: null, look: { theme: 'dark', size: 1 }, list: [1], old: true }
  const mine = { pin: null, look: { theme: 'light', size: 1 }, list: [1, 2] }
  const theirs = { pin: 'new', look: { theme: 'dark', size: 2 }, list: [1], old: true, more: { a: 1 } }
  expect(mergeEdits<object>(base, mine, theirs)).toEqual({
    pin: 'new',
    look: { theme: 'light', size: 2 },
    list: [1, 2],
    more: { a: 1 },
  })
})
