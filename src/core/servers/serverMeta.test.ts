/*
 * Checks how figures pushed by an agent, or answered by a game, are laid over a `before` record
 * that already holds a maximum of 50, a map and a version. What a row leaves out has to come
 * through from `before`.
 */
import { expect, it } from 'vitest'
import type { PlayerFigures } from '../protocol/servers'
import { metaFromFigures, metaFromQuery, unknownMeta, type QueryAnswer } from './serverMeta'

const before = { ...unknownMeta, playerMaxCount: 50, map: 'enoch', gameVersion: '1.27' }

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
    { playerMaxCount: 50, map: 'sakhal', gameVersion: '1.27' },
  ],
])('pushed figures %o', (figures, meta) => {
  // `toMatchObject` looks at nothing but the fields that a row names. In the third row
  // `players_max` is 0, which counts as not told, so the maximum comes from `maxplayers`, 40.
  expect(metaFromFigures(before, figures)).toMatchObject(meta)
})

it.each<[string, QueryAnswer, object]>([
  ['as most agents send it', { parameters: { response: { Players: 3, MaxPlayers: 60 } } }, [3, 60, 'enoch']],
  ['as text', { parameters: { server_info: '{"players":0,"max_players":8,"map":"x"}' } }, [0, 8, 'x']],
  ['beside the parameters', { server_info: { Players: 2, maxplayers: 9 } }, [2, 9, 'enoch']],
  ['that is empty', { parameters: { response: {} } }, [0, 50, 'enoch']],
  ['that is no JSON', { server_info: 'timeout' }, [0, 50, 'enoch']],
])("a game's answer %s", (_, answer, figures) => {
  const { playerCount, playerMaxCount, map } = metaFromQuery(before, answer)
  // The rows list count, maximum and map in this order. An empty answer gives back 0, 50 and
  // "enoch", all from `before`.
  expect([playerCount, playerMaxCount, map]).toEqual(figures)
})
