/*
 * Checks exact pixel results of the popover placement and the spotlight outline, with one target,
 * popover and window size that the cases share or shift.
 */
import { expect, it } from 'vitest'
import { clipAround, placePopover, spotlightAround } from './spotlight'

const room = { width: 1000, height: 800 }
const size = { width: 300, height: 200 }
const target = { x: 400, y: 300, width: 100, height: 40 }

// With x at 850 the right side would begin at 962, and 962 + 300 passes 990, so the popover is
// pushed back to 690.
it.each([
  ['top', target, { left: 300, top: 88, arrow: 150 }],
  ['bottom', target, { left: 300, top: 352, arrow: 150 }],
  ['left', target, { left: 88, top: 220, arrow: 100 }],
  ['right', target, { left: 512, top: 220, arrow: 100 }],
  ['right', { ...target, x: 850 }, { left: 690, top: 220, arrow: 100 }],
  ['bottom', { ...target, x: 850 }, { left: 690, top: 352, arrow: 210 }],
  ['top', { ...target, x: -50, y: 5 }, { left: 10, top: 10, arrow: 12 }],
  ['bottom', undefined, { left: 350, top: 300, arrow: 150 }],
] as const)('a step at the %s of %o stands at %o', (side, target, place) => {
  expect(placePopover(target, size, room, side)).toEqual(place)
})

it('leaves a hole around the target', () => {
  // A padding of 0 falls back to the default 8, which puts the hole's left edge at 392.
  const hole = spotlightAround(target, 0)
  expect(hole).toEqual(spotlightAround(target, 8))
  expect(clipAround(hole)).toBe(
    'polygon(0% 0%, 0% 100%, 392px 100%, 392px 292px, 508px 292px, 508px 348px, 392px 348px, 392px 100%, 100% 100%, 100% 0%)',
  )
})
