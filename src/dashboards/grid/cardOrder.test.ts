/*
 * Checks how a stored order is applied, renewed and changed by a drop.
 */
import { expect, it } from 'vitest'
import { inOrder, movedBeside, renewedOrder } from './cardOrder'

it('puts cards in order: a repeated name counts once, new ones come last', () => {
  // 'x' matches no card; 'b' and 'd' share the last place, where the stable sort keeps their given
  // sequence.
  expect(inOrder(['a', 'b', 'c', 'd'], ['c', 'x', 'a', 'c'], card => card)).toEqual(['c', 'a', 'b', 'd'])
})

it('keeps the place of cards whose agent is away, and drops those that are gone', () => {
  const order = ['away-1', 'a', 'gone-1', 'b', 'a']
  expect(renewedOrder(order, ['new', 'b', 'a'], name => name.startsWith('away'))).toEqual([
    ...['away-1', 'a', 'b', 'new'],
  ])
})

it('a dropped card lands beside the one that is seen there', () => {
  const order = ['a', 'unseen', 'b', 'c']
  expect(movedBeside(order, 'c', 'a', 'after')).toEqual(['a', 'c', 'unseen', 'b'])
  // 'a' is taken out first, so 'b' is at index 1 and 'a' goes in at 2.
  expect(movedBeside(order, 'a', 'b', 'after')).toEqual(['unseen', 'b', 'a', 'c'])
  expect(movedBeside(order, 'c', 'b', 'before')).toEqual(['a', 'unseen', 'c', 'b'])
  expect(movedBeside(order, 'c', 'nobody', 'before')).toEqual(order)
})
