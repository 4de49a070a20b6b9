import { expect, it } from 'vitest'
import { describeUpload, foldersFor, planUpload } from './uploadPlan'

const file = new File([], 'x')
const dropped = [{ path: 'A/b/c.txt', file }, { path: 'A/e' }]

it.each([
  ['/', '', ['A/b/c.txt', 'A/e'], ['A', 'A/b', 'A/e']],
  ['\\', 'x\\y', ['x\\y\\A\\b\\c.txt', 'x\\y\\A\\e'], ['x\\y\\A', 'x\\y\\A\\b', 'x\\y\\A\\e']],
] as const)('a dropped folder goes with "%s" into "%s"', (separator, folder, paths, folders) => {
  const uploads = planUpload(dropped, folder, separator)
  expect(uploads.map(({ path }) => path)).toEqual(paths)
  expect(foldersFor(uploads, folder, separator)).toEqual(folders)
})

it.each([
  [[2, 1, 0, 0], '', '2 files and 1 folders uploaded successfully to root folder'],
  [[0, 1, 0, 1], 'a', '1 folders uploaded successfully to a'],
  [[2, 0, 5, 1], 'a', '5 of 8 uploads to a failed'],
  [[0, 0, 0, 1], 'a', ''],
] as const)('%j into "%s" reads: %s', ([files, folders, failed, unsure], folder, text) => {
  expect(describeUpload({ files, folders, failed, unsure }, folder)).toBe(text)
})
