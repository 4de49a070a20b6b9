/*
 * Checks the summary of a backup, its file names, the warning before deletion and the pruning of
 * ticked ids.
 */
import { expect, it } from 'vitest'
import { fileNamesOf, isCloseToDelete, lineOf, withoutGone } from './backupRecord'

it('sums up what a backup holds', () => {
  const entries = [
    { original_filepath: 'a', is_folder: true },
    { original_filepath: 'a\\b.txt', compressed_size: 10 },
    { backup_filepath: '1/c.txt.gz', compressed_size: 5 },
  ]
  // Three entries but four names asked for: the last is made from the id and the index 3.
  const record = { id: '1772517909000', info: { target_type: 's3', backup_entries: entries } }
  expect(lineOf(record)).toMatchObject({ files: 2, folders: 1, sizeBytes: 15, location: 's3' })
  expect(lineOf({ id: 5 })).toMatchObject({ files: 0, sizeBytes: 0, location: 'local' })
  expect(fileNamesOf(record, 4)).toEqual(['a', 'b.txt', 'c.txt.gz', 'backup-1772517909000-3.zip'])
})

// The limit is one day before the end: 6 >= 7 - 1 holds, 5.9 doesn't.
it.each([
  [6, 7, true],
  [5.9, 7, false],
  [100, undefined, false],
  [0, 0, true],
])('a backup of %s days that is kept for %s will soon go: %s', (age, keepDays, isClose) => {
  expect(isCloseToDelete(0, keepDays, age * 86_400_000)).toBe(isClose)
})

// The page reaches back to 5, so 3 may stand on a later page, while 8 should have been on this
// one.
it.each([
  ['on the only page', true, ['7']],
  ['on the first of several pages', false, ['7', 3]],
])('ticked backups stay ticked until they are gone %s', (_case, isWhole, left) => {
  const newest = [9, 7, 5].map(id => lineOf({ id }))
  expect(withoutGone<string | number>([8, '7', 3], newest, isWhole)).toEqual(left)
})
