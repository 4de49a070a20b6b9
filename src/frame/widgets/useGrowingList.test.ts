import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { useGrowingList } from './useGrowingList'

it('a long list grows with every frame, and from where it was after a search', async () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => delete frames[frame - 1])
  onTestFinished(() => void vi.unstubAllGlobals())

  const numbers = (length: number) => Array.from({ length }, (_, number) => number)
  const items = shallowRef(numbers(30))
  const screen = effectScope()
  const drawn = screen.run(() => useGrowingList(items))!
  const draw = () => {
    frames.splice(0).forEach(frame => frame())
    return drawn.value.length
  }
  expect([drawn.value.length, draw(), draw(), draw()]).toEqual([12, 24, 30, 30])

  items.value = numbers(1)
  await nextTick()
  items.value = numbers(30)
  await nextTick()
  expect([drawn.value.length, draw(), draw()]).toEqual([12, 24, 30])

  items.value = numbers(20)
  await nextTick()
  items.value = numbers(50)
  await nextTick()
  expect([drawn.value.length, draw(), draw(), draw()]).toEqual([20, 32, 44, 50])
  screen.stop()
})
