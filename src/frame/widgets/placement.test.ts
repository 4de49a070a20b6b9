/*
 * Checks in plain numbers where a menu lands beside a 40 by 20 anchor when its wished side has
 * room and when it hasn't.
 */
import { expect, it } from 'vitest'
import { placeBeside, type Side } from './placement'

const room = { width: 1000, height: 600 }
const size = { width: 200, height: 100 }

// At left 980 the menu would end at 1180, so it is aligned to the anchor's right edge, 980 + 40 -
// 200 = 820, and then held at 1000 - 200 - 8 = 792.
it.each<[string, Side, { left: number; top: number }, { left: number; top: number }]>([
  ['where it wants to', 'bottom', { left: 300, top: 100 }, { left: 300, top: 126 }],
  ['above when there is no room below', 'bottom', { left: 300, top: 550 }, { left: 300, top: 444 }],
  [
    'to the left when there is no room at the right',
    'bottom',
    { left: 900, top: 100 },
    { left: 740, top: 126 },
  ],
  ['inside the right edge', 'bottom', { left: 980, top: 100 }, { left: 792, top: 126 }],
  ['to the right when there is no room at the left', 'left', { left: 20, top: 100 }, { left: 66, top: 100 }],
])('a menu opens %s', (_, side, corner, place) => {
  const anchor = { ...corner, width: 40, height: 20 }
  expect(placeBeside(anchor, size, room, { side, gap: 6, align: 'start' })).toEqual(place)
})
