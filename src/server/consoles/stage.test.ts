import { expect, it } from 'vitest'
import { createWheelSteps, enlargedSize, pointInPicture } from './stage'

const size = (width: number, height: number) => ({ width, height })

it.each([
  ['in the middle', { x: 500, y: 300 }, size(1000, 500), { x: 0.5, y: 0.5 }],
  [
    'at the left edge of a picture with margins beside it',
    { x: 300, y: 300 },
    size(500, 500),
    { x: 0, y: 0.5 },
  ],
  ['on the margin beside the picture', { x: 299, y: 300 }, size(500, 500), undefined],
  ['on the margin above it', { x: 500, y: 170 }, size(800, 200), undefined],
  ['in a picture whose size is not known', { x: 100, y: 100 }, size(0, 0), { x: 0, y: 0 }],
])('finds a place %s', (_, place, natural, point) => {
  expect(pointInPicture(place, { x: 100, y: 100, ...size(800, 400) }, natural)).toEqual(point)
})

it('finds no place where nothing is drawn', () => {
  expect(pointInPicture({ x: 0, y: 0 }, { x: 0, y: 0, ...size(0, 0) }, size(0, 0))).toBeUndefined()
})

it.each([
  [size(0, 0), size(1280, 720), size(960, 540)],
  [size(1920, 1080), size(1280, 720), size(1195, 672)],
  [size(0, 0), size(300, 200), size(320, 180)],
])('shows a picture of %j in a window of %j as %j', (picture, page, shown) => {
  expect(enlargedSize(picture, page)).toEqual(shown)
})

it('makes steps of what a wheel turns', () => {
  const turn = createWheelSteps()
  const steps = [10, 10, 10, 10, 10].map(deltaY => turn({ deltaY, deltaMode: 0 }))
  expect(steps).toEqual([undefined, undefined, undefined, -1, undefined])
  expect(turn({ deltaY: -3, deltaMode: 1 })).toBe(1)
  expect(turn({ deltaY: 1, deltaMode: 1 })).toBe(-1)
})
