/*
 * Checks that a name in the metadata, given as JSON text or as an object, is trimmed and shown in
 * place of the id, and that blank, damaged or absent metadata leaves the id.
 */
import { expect, it, vi } from 'vitest'
import type { ServerEnvironment } from '../protocol/servers'
import { getServerDisplayName, hasServerNameOverride } from './serverNames'

it.each<[ServerEnvironment['metadata'], string, boolean]>([
  ['{"human_readable":" Chernarus "}', 'Chernarus', true],
  [{ human_readable: 'Livonia' }, 'Livonia', true],
  [{ human_readable: '  ' }, 'dayz-1', false],
  ['not JSON', 'dayz-1', false],
  ['null', 'dayz-1', false],
  [undefined, 'dayz-1', false],
])('metadata %j shows %s', (metadata, name, isOverridden) => {
  // Text that can't be parsed is reported through `console.warn`, which would clutter the test's
  // output.
  vi.spyOn(console, 'warn').mockReturnValue()
  const record = { id: 'dayz-1', environment: { metadata } }
  expect(getServerDisplayName(record)).toBe(name)
  expect(hasServerNameOverride(record)).toBe(isOverridden)
})

it('a record without an id has no name', () => {
  expect(getServerDisplayName({ environment: { metadata: { human_readable: 'Lost' } } })).toBe('')
  expect(getServerDisplayName(null)).toBe('')
})
