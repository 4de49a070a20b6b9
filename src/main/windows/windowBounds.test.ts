/*
 * Checks which saved window bounds can be restored and whether they still overlap a display, by
 * tables of plain values.
 */
import { expect, it } from 'vitest'
import { isOnDisplay, restoreBounds } from './windowBounds'

// A lone x of -5 is dropped, since a place needs both coordinates.
it.each([
  [undefined, { width: 1920, height: 1080, isMaximized: false }],
  [null, { width: 1920, height: 1080, isMaximized: false }],
  [
    { height: 700, isMaximized: true },
    { width: 1920, height: 700, isMaximized: true },
  ],
  [
    { x: -5, width: 900, height: 700 },
    { width: 900, height: 700, isMaximized: false },
  ],
  [
    { x: -5, y: 0, width: 900, height: 700 },
    { x: -5, y: 0, width: 900, height: 700, isMaximized: false },
  ],
])('saved bounds %j give %j', (saved, bounds) => {
  expect(restoreBounds(saved as never)).toEqual(bounds)
})

/**
 * The second display lies to the left of the first, from x -1280 to 0.
 */
const displays = [
  { x: 0, y: 0, width: 1920, height: 1080 },
  { x: -1280, y: 200, width: 1280, height: 1024 },
]

// The comparisons are strict: at 1919, 1079 one pixel overlaps, while at 1920 the window merely
// touches the edge.
it.each([
  [-900, 300, true],
  [1919, 1079, true],
  [1920, 0, false],
  [0, -700, false],
  [-1280, -500, false], // above the second display
])('a window of 800 by 700 at %i, %i is on a display: %s', (x, y, expected) => {
  expect(isOnDisplay({ x, y, width: 800, height: 700, isMaximized: false }, displays)).toBe(expected)
})
