import { expect, it } from 'vitest'
import { isOwnFolder } from './purge'

it.each([
  ['@CF', true],
  ['mods/@CF', true],
  ['mods/@..CF', true],
  ['', false],
  ['  ', false],
  ['.', false],
  ['@CF/../..', false],
  ['/srv/other', false],
  ['C:\\other', false],
  ['mods\\..\\..', false],
  [undefined, false],
])('the folder %j may be deleted: %s', (folder, may) => {
  expect(isOwnFolder(folder, '\\')).toBe(may)
})
