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
  [{ files: 2, folders: 1, failed: 0 }, '', '2 files and 1 folders uploaded successfully to root folder'],
  [{ files: 0, folders: 1, failed: 0 }, 'a', '1 folders uploaded successfully to a'],
  [{ files: 2, folders: 0, failed: 5 }, 'a', '5 of 7 uploads to a failed'],
])('%o into "%s" reads: %s', (result, folder, text) => {
  expect(describeUpload(result, folder)).toBe(text)
})
