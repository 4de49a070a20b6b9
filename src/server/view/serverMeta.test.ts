/*
 * Checks how pushed figures are laid over what was known before.
 */
import { expect, it } from 'vitest'
import type { PlayerFigures } from '@/core/protocol/servers'
import { metaFromFigures, unknownMeta } from './serverMeta'

const before = { ...unknownMeta, map: 'enoch', gameVersion: '1.27' }

// A `players_max` of 0 gives way to `maxplayers`, hence 40. With neither, the maximum becomes 0,
// whereas an empty or missing map keeps the earlier one.
it.each<[PlayerFigures | undefined, object]>([
  [undefined, before],
  [{ map: 'sakhal' }, before],
  [
    { players: 3, players_max: 0, maxplayers: 40 },
    { status: true, playerCount: 3, playerMaxCount: 40 },
  ],
  [
    { players: 0, maxplayers: 40, map: '' },
    { playerCount: 0, playerMaxCount: 40, map: 'enoch' },
  ],
  [
    { players: 1, map: 'sakhal' },
    { playerMaxCount: 0, map: 'sakhal', gameVersion: '1.27' },
  ],
])('pushed figures %o', (figures, meta) => {
  expect(metaFromFigures(before, figures)).toMatchObject(meta)
})
