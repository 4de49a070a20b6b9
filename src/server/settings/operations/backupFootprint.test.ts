import { expect, it } from 'vitest'
import {
  estimateBackupFootprint,
  scheduledBackupCopies,
  startupBackupCopies,
  sumBackupPathSizes,
} from './backupFootprint'

const GIB = 1024 ** 3

it('counts the copies that are kept', () => {
  expect([scheduledBackupCopies(60, 7), scheduledBackupCopies(0, 7), scheduledBackupCopies(60, 0)]).toEqual([
    ...[168, 1, 1],
  ])
  expect([7, 0.2, -1, 'x'].map(startupBackupCopies)).toEqual([14, 1, 1, 1])
})

it('adds up the sizes that are known', () => {
  const sizes = new Map([
    ['saves', GIB - 1],
    ['mods', GIB],
  ])
  expect(sumBackupPathSizes(['saves', 'other'], sizes)).toEqual({
    summed: GIB - 1,
    known: 1,
    anyLarge: false,
  })
  expect(sumBackupPathSizes(['mods'], sizes).anyLarge).toBe(true)
})

it('weighs them against the free disk, if that is known', () => {
  const copies = { bytes: 10 * GIB, count: 3 }
  expect(estimateBackupFootprint({ ...copies, freeDiskBytes: 100 * GIB })).toMatchObject({
    retained: 30 * GIB,
    percentOfFree: 30,
    exceedsFreeDisk: true,
  })
  expect(estimateBackupFootprint({ ...copies, freeDiskBytes: 0 })).toMatchObject({
    percentOfFree: 0,
    exceedsFreeDisk: false,
  })
})
