import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useLatest } from './useLatest'

it('only the latest answer counts, and none once the component has gone', () => {
  const screen = effectScope()
  const ask = screen.run(useLatest)!
  const [first, second] = [ask(), ask()]
  expect([first(), second()]).toEqual([false, true])
  screen.stop()
  expect([second(), ask()()]).toEqual([false, false])
})
