import { expect, it } from 'vitest'
import { mergeSaves } from './mergeSaves'

it('lets an edit be taken back whose save got no answer', () => {
  const base = { port: 80, note: '' }
  const edited = { port: 81, note: '' }
  const saveAfter = (theirs: typeof base) => {
    const merge = mergeSaves<typeof base>()
    merge({ base, mine: edited, theirs: base })
    return merge({ base, mine: base, theirs })
  }
  expect(saveAfter(edited)).toEqual(base) // it had arrived
  expect(saveAfter({ port: 80, note: 'by somebody else' })).toEqual({ port: 80, note: 'by somebody else' })
})
