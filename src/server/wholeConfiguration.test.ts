/*
 * Checks that renaming a server sends its whole configuration back with nothing but the name
 * changed. The cases cover values that wait for a stop, damaged metadata and backup paths,
 * defaults for missing values, and saves that the record doesn't show yet. Remembered saves are
 * kept per key for the whole module, so the test that notes some uses a key of its own.
 */
import { expect, it } from 'vitest'
import type { ServerRecord } from '@/core/protocol/servers'
import { noteConfiguration, noteRecord, renamedConfiguration } from './wholeConfiguration'

/**
 * Several tests spread this record instead of changing it. The mask is a bigint because 2 to the
 * power of 63 lies beyond the range in which a number holds each integer exactly.
 */
const record: ServerRecord = {
  id: 'dayz-1',
  process: {
    ip: '0.0.0.0',
    rcon_password: 'secret',
    ports: { game: 2302 },
    affinity_mask: 2n ** 63n,
    backups: { enabled: true, filelist: ['mpmissions'], interval: 60 },
    grace_period: 45,
    lifeness_probe: { enabled: true },
  },
  environment: { metadata: '{"note":"main","human_readable":"Old"}', priorityApiKey: 'key' },
  game: { notifications: { shutdown: { timer: 60 } } },
  features: { storage_wipe: { enabled: true } },
}

it('a new name leaves everything else as it was', () => {
  expect(renamedConfiguration('fra dayz', record, 'New')).toMatchObject({
    ...record.process,
    priorityApiKey: 'key',
    notifications: record.game!.notifications,
    features: record.features,
    metadata: '{"note":"main","human_readable":"New"}',
  })
})

it('a new name keeps the changes that wait for the next stop, and long numbers', () => {
  // Waiting values win one by one, also inside nested objects: game port 2402 replaces 2302 while
  // query port 2303 stays, and interval 30 replaces 60 while the file list stays.
  const waiting = {
    ...record.process,
    ports: { game: 2302, query: 2303 },
    updateWhileUp: { ip: '10.0.0.7', ports: { game: 2402 }, backups: { interval: 30 } },
  }
  // Read as an ordinary number, this owner would be rounded to 76561198000000000.
  const environment = { metadata: '{"owner":76561198000000001}' }
  expect(renamedConfiguration('fra dayz', { ...record, process: waiting, environment }, 'New')).toMatchObject(
    {
      ip: '10.0.0.7',
      ports: { game: 2402, query: 2303 },
      backups: { enabled: true, filelist: ['mpmissions'], interval: 30 },
      rcon_password: 'secret',
      metadata: '{"owner":76561198000000001,"human_readable":"New"}',
    },
  )
})

it('a reset takes only the name away', () => {
  const configuration = renamedConfiguration('fra dayz', record)
  expect(configuration.metadata).toBe('{"note":"main"}')
  expect(configuration).not.toHaveProperty('grace_period')
})

// Text that can't be parsed, a parsed null and a real null each count as empty metadata, while an
// object is taken as it is.
it.each([
  ['no JSON', '{"human_readable":"New"}'],
  ['null', '{"human_readable":"New"}'],
  [null, '{"human_readable":"New"}'],
  [{ note: 'main' }, '{"note":"main","human_readable":"New"}'],
])('metadata %o becomes %s', (metadata, text) => {
  expect(renamedConfiguration('fra dayz', { environment: { metadata } }, 'New').metadata).toBe(text)
})

// A text holding a JSON array is parsed, and one that isn't JSON becomes the single path. The text
// 7 is valid JSON but no list, so it yields no paths, as null does.
it.each([
  ['["a","b"]', ['a', 'b']],
  ['profiles', ['profiles']],
  ['7', []],
  [null, []],
])('a damaged list of backup paths %o becomes %o', (filelist, paths) => {
  const damaged = { process: { backups: { filelist } } } as unknown as ServerRecord
  expect(renamedConfiguration('fra dayz', damaged, 'New').backups).toEqual({ filelist: paths })
})

it('what a record lacks gets the usual values', () => {
  expect(renamedConfiguration('fra dayz', {}, 'New')).toMatchObject({
    grace_period: 30,
    lifeness_probe: { enabled: false, interval: 30, max_failures: 3, reset_failures: true },
    notifications: {},
  })
})

it('a new name undoes neither what was just saved nor what others have changed since', () => {
  const { metadata } = record.environment!
  const sent = { notifications: { shutdown: null }, features: {}, grace_period: 60 }
  noteConfiguration('fra late', record, { ...sent, grace_period: 50, metadata })
  // The second save replaces the remembered period of 50 with 60, though the record passed in
  // still says 45.
  noteConfiguration('fra late', record, { ...sent, metadata })
  const rename = (name?: string) => renamedConfiguration('fra late', record, name)
  expect(rename('New')).toMatchObject({ ...sent, metadata: '{"note":"main","human_readable":"New"}' })
  expect(rename()).toMatchObject({ metadata: '{"note":"main"}' })
  // From here on the saved period and features no longer cover what a record says, so the 45 read
  // afterwards counts as a later change and is kept.
  noteRecord('fra late', { process: { grace_period: 60 }, features: {} }) // it has arrived
  expect(rename('New')).toMatchObject({ grace_period: 45, features: record.features })
})
