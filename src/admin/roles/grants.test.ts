/*
 * Checks that permissions merge one by one while the servers are taken whole from one side.
 */
import { expect, it } from 'vitest'
import { mergeGrants } from './grants'

it.each([
  ['nobody else changed them', [], ['a'], [], ['a'], false],
  ['only somebody else changed them', [], [], ['a'], ['a'], false],
  ['both limited the role to the same ones', [], ['a', 'b'], ['b', 'a'], ['a', 'b'], false],
  ['one took the limit away that the other moved', ['a'], [], ['b'], ['b'], true],
])('keeps servers as one value when %s', (_, base, mine, theirs, servers, isContested) => {
  // Mine drops "stop" and adds "start", theirs drops "view", so "start" is left in each row,
  // whatever happens to the servers.
  const [permissions, ticked, granted] = [['view', 'stop'], ['view', 'start'], ['stop']]
  expect(
    mergeGrants({
      base: { permissions: permissions!, servers: base },
      mine: { permissions: ticked!, servers: mine },
      theirs: { permissions: granted!, servers: theirs },
    }),
  ).toEqual({ permissions: ['start'], servers, isContested })
})
