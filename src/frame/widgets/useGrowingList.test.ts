/*
 * Runs the growing list with faked frames and a faked clock, so that each step follows from a
 * chosen cost and not from the machine's speed.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { useGrowingList } from './useGrowingList'

it('a long list grows with every frame, faster while that costs little, and from where it was after a search', async () => {
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
  // A handle is the length that `push` returned, so its frame lies one place before; `forEach`
  // skips the hole.
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => delete frames[frame - 1])
  let costMs = 30
  let nowMs = 0
  // Two readings lie exactly `costMs` apart: 30 keeps the step, 5 doubles it, 60 halves it.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (nowMs += costMs))
  onTestFinished(() => {
    vi.unstubAllGlobals()
    clock.mockRestore()
  })

  const numbers = (length: number) => Array.from({ length }, (_, number) => number)
  const items = shallowRef(numbers(30))
  const screen = effectScope()
  const drawn = screen.run(() => useGrowingList(items))!
  async function draw(count: number) {
    const lengths = [drawn.value.length]
    while (lengths.length < count) {
      frames.splice(0).forEach(frame => frame())
      await nextTick()
      lengths.push(drawn.value.length)
    }
    return lengths
  }
  expect(await draw(4)).toEqual([12, 24, 30, 30])

  items.value = numbers(1)
  // Without this wait the watcher would compare 30 with 30 and never see the short list.
  await nextTick()
  items.value = numbers(30)
  await nextTick()
  expect(await draw(3)).toEqual([12, 24, 30])

  items.value = numbers(20)
  await nextTick()
  items.value = numbers(50)
  await nextTick()
  // The limit falls back to the 20 items there were before, not to the first 12.
  expect(await draw(4)).toEqual([20, 32, 44, 50])

  items.value = numbers(400)
  await nextTick()
  costMs = 5
  expect(await draw(4)).toEqual([50, 62, 86, 134])
  costMs = 60
  // The step had already doubled to 96, so the first slow frame still adds that many, and only the
  // next one adds 48.
  expect(await draw(3)).toEqual([134, 230, 278])
  screen.stop()
})
