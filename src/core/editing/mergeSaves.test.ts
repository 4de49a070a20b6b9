/*
 * Checks that taking back an edit works after a save whose outcome is unknown.
 */
import { expect, it } from 'vitest'
import { mergeSaves } from './mergeSaves'

it('lets an edit be taken back whose save got no answer, also when that is refused at first', () => {
  const base = { port: 80, note: '' }
  const edited = { port: 81, note: '' }
  const takeBack = (theirs: typeof base) => {
    const merge = mergeSaves<typeof base>()
    merge({ base, mine: edited, theirs: base })
    // The second call repeats the first, as after a refusal: it must still count from the `edited`
    // that arrived, not from `base`.
    return [merge({ base, mine: base, theirs }), merge({ base, mine: base, theirs })]
  }
  expect(takeBack(edited)).toEqual([base, base]) // it had arrived
  const others = { port: 82, note: 'by somebody else' }
  expect(takeBack(others)).toEqual([others, others])
})
