/*
 * Checks the catalogue's rules on plain data: which obstacle is reported, which entry an instance
 * is matched with, and which port is suggested.
 */
import { expect, it } from 'vitest'
import {
  findObstacle,
  flattenCatalogue,
  usualPort,
  withEntry,
  type CatalogueEntry,
} from './applicationCatalogue'

const entry = (more: Partial<CatalogueEntry>): CatalogueEntry => ({ appKey: 'mysql', ...more })
const ubuntu = { family: 'linux', type: 'Ubuntu', version: '22.04' }
const installed = [{ id: 'db', details: { app_id: 'mysql', version: '8.0' } }]

// The first row breaks two rules at once and so fixes their order: a wrong system is reported
// before a deprecation. In the third, '22.04' is cut to '22' and compared as text with the number
// 22. The last has rules for Windows only, which a Linux host never looks up.
it.each([
  ['unsupportedOs', { os_availability: ['windows'], os_specifics: { linux: { deprecated: true } } }],
  ['deprecated', { os_specifics: { linux: { deprecated: true } } }],
  ['unsupportedDebian', { os_specifics: { linux: { unsupported_debian_releases: [22] } } }],
  ['alreadyInstalled', { os_specifics: { linux: { system_wide: true } } }],
  [undefined, { os_specifics: { windows: { deprecated: true, system_wide: true } } }],
])('%s keeps an application from being installed', (obstacle, more) => {
  expect(findObstacle(entry(more), ubuntu, installed)).toBe(obstacle)
  // With no system known, no rule applies.
  expect(findObstacle(entry(more), undefined, installed)).toBeUndefined()
})

it('finds an instance under its own version in the catalogue', () => {
  const catalogue = flattenCatalogue({ mysql: { a: { version: '5.7' }, b: { version: '8.0' } } })
  expect(withEntry(installed[0]!, catalogue).entry).toEqual({ appKey: 'mysql', version: '8.0' })
  // An instance that tells no version gets the application's first entry.
  expect(withEntry({ id: 'x', details: { app_id: 'mysql' } }, catalogue).entry?.version).toBe('5.7')
  expect(withEntry({ id: 'x' }, catalogue).entry).toBeUndefined()
})

it.each([
  [{ name: 'MariaDB' }, 3306],
  [{ name: 'Any', family: 'SQL' }, 3306],
  [{ name: 'PostgreSQL' }, 5432],
  [{ name: 'Files', type: 'ftp' }, 21],
  [{}, 8080],
])('%j usually listens on %i', (more, port) => {
  expect(usualPort(entry(more))).toBe(port)
})
