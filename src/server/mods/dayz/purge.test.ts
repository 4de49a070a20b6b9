/*
 * Checks which folders may be deleted along with a mod, and which are still needed by another one.
 */
import { expect, it } from 'vitest'
import { isFolderInUse, isOwnFolder } from './purge'

// Only names made up wholly of dots are refused, so `@..CF` passes while `..` doesn't.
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

it.each([
  ['@CF', true],
  ['@C', false],
  ['mods', true],
  ['mods/@Trader/addons', true],
])('the folder %s is in use: %s', (folder, isUsed) => {
  const mods = ['@cf/', 'mods/@Trader', undefined].map(folder => ({ mod_id: 'local', folder }))
  expect(isFolderInUse(folder, mods, '/')).toBe(isUsed)
})
