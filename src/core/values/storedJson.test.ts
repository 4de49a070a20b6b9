/*
 * Reads missing, partial, damaged and wrongly shaped values through a stubbed local storage.
 */
import { expect, it, vi } from 'vitest'
import { storedJson } from './storedJson'

// `[3]` is valid JSON, but a list where the fallback is an object, so the fallback wins.
it.each([
  [null, { width: 1, names: ['a'] }],
  ['{"width":2}', { width: 2, names: ['a'] }],
  ['{"width":', { width: 1, names: ['a'] }],
  ['[3]', { width: 1, names: ['a'] }],
])('a stored %s reads as %j', (text, value) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.stubGlobal('localStorage', { getItem: () => text })
  expect(storedJson('layout', { width: 1, names: ['a'] }).read()).toEqual(value)
})
