/*
 * Pins which configuration warnings `findConfigWarnings` gives for a server record, and in what
 * order. The helpers build a record with backups switched on and shorten the message keys to their
 * last part. The cases cover backups by trigger, the setting a warning leads to, agents without
 * separate paths for the schedule, log rotation and the admin password.
 */
import { expect, it } from 'vitest'
import type { ServerProcess, ServerRecord } from '@/core/protocol/servers'
import { findConfigWarnings } from './configWarnings'

/**
 * The single blank path counts as no path, so by default the list is effectively empty; each case
 * overrides only what it is about.
 */
const withBackups = (backups: ServerProcess['backups']): ServerRecord => ({
  process: { backups: { enabled: true, filelist: [' '], maximum_keep_time: 7, ...backups } },
})
const found = (record: ServerRecord, gameConfig?: Record<string, unknown>, supportsIntervalPaths = true) =>
  findConfigWarnings({ record, gameConfig, supportsIntervalPaths }).map(({ messageKey }) =>
    messageKey.replace('ServerViewBase.configWarnings.', ''),
  )

// A keep time of 0 warns, but an unknown one doesn't, and switched-off backups silence both kinds
// of warning. With paths for the schedule alone, only the start-up backups still lack some.
it.each<[string, ServerRecord, string[]]>([
  ['switched off', withBackups({ enabled: false, maximum_keep_time: 0 }), []],
  [
    'kept for no time',
    withBackups({ filelist: ['mpmissions'], maximum_keep_time: 0 }),
    ['backupKeepTimeZero'],
  ],
  [
    'kept for an unknown time',
    withBackups({ filelist: ['mpmissions'], maximum_keep_time: null as never }),
    [],
  ],
  ['made by hand', withBackups({}), ['backupPathsEmpty']],
  ['made at start-up and on schedule', withBackups({ at_startup: true, interval: 60 }), ['backupPathsEmpty']],
  [
    'made at start-up, with paths for the schedule alone',
    withBackups({ at_startup: true, interval: 60, interval_backups_paths: ['mpmissions'] }),
    ['startupBackupPathsEmpty'],
  ],
  ['made on schedule', withBackups({ interval: 60 }), ['scheduledBackupPathsEmpty']],
])('backups that are %s', (_, record, keys) => {
  expect(found(record)).toEqual(keys)
})

it.each<[string, ServerProcess['backups'], string]>([
  ['by hand', {}, 'backupPaths'],
  ['on schedule', { interval: 60 }, 'scheduledBackupPaths'],
  ['at start-up and on schedule', { at_startup: true, interval: 60 }, 'backupPaths'],
])('leads for backups made %s to the list that the settings show', (_, backups, setting) => {
  const [warning] = findConfigWarnings({ record: withBackups(backups), supportsIntervalPaths: true })
  expect(warning?.setting).toBe(setting)
})

// The same record would pass with support for interval paths; without it, the filled list is
// ignored and the blank one counts.
it('older agents know no paths for the schedule alone', () => {
  const record = withBackups({ interval: 60, interval_backups_paths: ['mpmissions'] })
  expect(found(record, undefined, false)).toEqual(['scheduledBackupPathsEmpty'])
})

// An empty password warns, while a set one, with no log settings in the record, gives nothing.
it('warns of log rotation without patterns and of an open admin login', () => {
  const record = { environment: { log_storage: { enabled: true, patterns: [] } } }
  expect(found(record, { passwordAdmin: '' })).toEqual(['logRotationPatternsEmpty', 'dayzAdminPasswordEmpty'])
  expect(found({}, { passwordAdmin: 'set' })).toEqual([])
})
