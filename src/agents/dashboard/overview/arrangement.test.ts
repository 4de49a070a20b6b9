/*
 * Checks how a stored order, a move, a drawn width and the filling of rows shape the arrangement.
 */
import { expect, it } from 'vitest'
import { limitSize, moveWidget, orderWidgets, widgetSizes } from './arrangement'

const widgets = [...'ABC'].map(id => ({ id }))
const ids = (order: { id: string }[]) => order.map(({ id }) => id).join('')

// Ids that no widget has are dropped and repeated ones count once. Widgets that the stored order
// leaves out follow in their usual order, so the damaged list gives B, then A and C.
it.each([
  ['nothing', [], 'ABC'],
  ['an older version, which knew other widgets', [{ id: 'gone' }, { id: 'C' }, { id: 'A' }], 'CAB'],
  ['a damaged list', [null, 7, { id: 'B' }, { id: 'B' }, {}], 'BAC'],
])('takes the order from %s', (_, stored, order) => {
  expect(ids(orderWidgets(stored, widgets))).toBe(order)
})

it.each([
  ['C', 'A', 'CAB'],
  ['A', 'C', 'BCA'],
  ['A', 'B', 'BAC'],
  ['B', 'B', 'ABC'],
  ['A', 'gone', 'ABC'],
])('moves %s to the place of %s', (id, to, order) => {
  expect(ids(moveWidget(widgets, id, to))).toBe(order)
})

// Math.round takes a half upwards: 2 - 0.5 = 1.5 stays 2, while 2 + 0.5 = 2.5 becomes 3.
it.each([
  [1, 1.5, 3],
  [2, -0.5, 2],
  [2, 0.5, 3],
  [2, -7, 1],
  [3, 7, 4],
])('a width of %d, drawn by %d columns, becomes %d', (start, travel, size) => {
  expect(limitSize(start + travel)).toBe(size)
})

// Ids are positions in the list. In the first case 3+1 and 1+1+1+1 fill two rows, the next 1
// leaves three columns, and the unsized 4 shrinks to 3. A stored 4 keeps its width even behind a
// 2.
it.each([
  ['the default widths of a Linux host', '3,1,1,1,1,1,1,4', {}, '3,1,1,1,1,1,1,3'],
  ['stored widths, damaged ones aside', '3,1,1,4', { 0: 'wide', 1: 9, 2: 2, 3: 4 }, '3,4,2,4'],
  ['no wide widget in a single column', '3,4', {}, '3,4'],
])('draws %s', (_, defaults, stored, drawn) => {
  const widgets = defaults.split(',').map((size, id) => ({ id: String(id), defaultSize: Number(size) }))
  expect([...widgetSizes(widgets, stored).values()].join()).toBe(drawn)
})
