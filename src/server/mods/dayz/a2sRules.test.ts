import { expect, it } from 'vitest'
import { readListing } from '@/core/servers/serverFiles'
import { adviseOnRules, estimateRules } from './a2sRules'

it('estimates the rules reply from client mods and key files', () => {
  const mods = Array.from({ length: 20 }, (_, place) => ({
    mod_id: 1_000_000_000 + place,
    folder: 'x'.repeat(20),
  }))
  const serverMod = { mod_id: 7, folder: 'y'.repeat(900), server_mod: true }
  const files = Object.fromEntries(['a', 'b', 'c', 'd'].map(key => [`${key.repeat(10)}.bisign`, false]))
  const keys = readListing({ filetree: { keys: files } }, { root: 'keys' })
  expect(estimateRules([...mods, serverMod], ({ folder }) => folder ?? '', keys)).toBe(1032)
  expect(estimateRules([], String, [])).toBe(200)
})

it.each([
  [1023, undefined, undefined],
  [1032, '2048', undefined],
  [2048, 2048, undefined],
  [2048, ' ', { configured: undefined, recommended: 2048 }],
  [1032, 'abc', { configured: undefined, recommended: 2048 }],
  [1032, 1024, { configured: 1024, recommended: 2048 }],
])('advises on %i bytes with %j configured', (calculated, setting, advice) => {
  expect(adviseOnRules(calculated, setting)).toEqual(advice && { calculated, ...advice })
})
