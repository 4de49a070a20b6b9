/*
 * Checks the card arithmetic at its rounding points and limits.
 */
import { expect, it } from 'vitest'
import { clampSize, columnsFor, draggedSize, layOutCards, placesBetween } from './cardLayout'

// 124 / 250 rounds to 0 steps but 125 / 250 to 1; -2000 px is -8 steps, which the clamp lifts from
// -5 to 1.
it.each([
  [1, 124, 1],
  [1, 125, 2],
  [2, 1_000, 4],
  [1, 380, 3],
  [3, -2_000, 1],
])('a card of size %d dragged by %d px gets size %d', (size, byPx, dragged) => {
  expect(draggedSize(size, byPx)).toBe(dragged)
})

it('holds sizes to what there is', () => {
  expect([0, 5, 2.4, '3', null, 'wide'].map(clampSize)).toEqual([1, 4, 2, 3, 1, 1])
})

it('has as many columns as fit', () => {
  // 992 px gives floor(1000 / 272) = 3 columns; 2300 px would fit 8 but is capped at 4.
  expect([300, 736, 992, 1_152, 2_300].map(columnsFor)).toEqual([1, 2, 3, 4, 4])
})

it('puts a card that finds no room into the next line, where all are equally high', () => {
  const cards = [1, 3, 2, 4, 1].map((size, index) => ({ key: String(index), size }))
  const places = layOutCards(cards, 3)
  expect(places.map(({ column, span }) => [column, span])).toEqual([
    ...[[0, 1]],
    ...[[0, 3]],
    ...[[0, 2]],
    ...[[0, 3]],
    ...[[0, 1]],
  ])
  const [small, wide] = layOutCards(cards, 4)
  expect([small!.top, small!.height]).toEqual([wide!.top, wide!.height])
  // A card that starts exactly at the lower edge isn't counted.
  expect(placesBetween(places, places[2]!.top, places[3]!.top).map(({ key }) => key)).toEqual(['2'])
})
