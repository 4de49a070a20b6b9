/*
 * Drives the buffer with hand-run frames, so that what waits and what is drawn can be told apart.
 */
import { expect, it, vi } from 'vitest'
import { useConsoleBuffer } from './useConsoleBuffer'

it('hands on the last lines once a frame', () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
  const { lines, add, clear } = useConsoleBuffer<number>(3)
  const show = (...more: number[]) => {
    add(more)
    frames.splice(0).forEach(draw => draw())
    return lines.value
  }

  add([1])
  add([2])
  expect([frames.length, lines.value]).toEqual([1, []])
  expect(show()).toEqual([1, 2])
  expect(show(3, 4)).toEqual([2, 3, 4])
  // Seven waiting lines are more than 2 * 3, so `add` itself already cuts them to the last three.
  expect(show(5, 6, 7, 8, 9, 10, 11)).toEqual([9, 10, 11])

  add([12])
  // The frame is still due, but finds nothing waiting.
  clear()
  expect(show()).toEqual([])
  vi.unstubAllGlobals()
})
