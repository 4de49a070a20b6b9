import { expect, it } from 'vitest'
import { movedPath, readListing } from '@/core/servers/serverFiles'
import { treeOf, withFile, withFolder, withMovedNode, withNode, withoutNode, type FileTree } from './fileTree'

const tree = treeOf(
  readListing({
    filetree: {
      'b.txt': 1,
      'a.txt': 1,
      log_storage: { '1700000000': {}, '1800000000': {}, 'b.log': 1 },
      a: { b: { 'c.txt': 1 } },
    },
  }),
)
const paths = (tree: FileTree): string[] =>
  tree.flatMap(({ path, children = [] }) => [path, ...paths(children)])

it('shows folders first, and the newest logs', () => {
  expect(paths(tree)).toEqual([
    ...['a', 'a/b', 'a/b/c.txt', 'log_storage', 'log_storage/1800000000', 'log_storage/1700000000'],
    ...['log_storage/b.log', 'a.txt', 'b.txt'],
  ])
})

it('moves a folder with all that it holds, and nothing whose name only begins like it', () => {
  const moved = withMovedNode(tree, 'a', { folder: 'log_storage', name: 'z' }, '/')
  expect(paths(moved)).toEqual([
    ...['log_storage', 'log_storage/z', 'log_storage/z/b', 'log_storage/z/b/c.txt'],
    ...['log_storage/1800000000', 'log_storage/1700000000', 'log_storage/b.log', 'a.txt', 'b.txt'],
  ])
  expect(movedPath('a/b/c.txt', 'a/b', 'x', '/')).toBe('x/c.txt')
  expect(movedPath('a.txt', 'a', 'x', '/')).toBe('a.txt')
})

it('adds, replaces and takes away', () => {
  const added = withNode(tree, 'a/b', '/', { name: 'a.txt', path: 'a/b/a.txt' })
  expect(paths(added).slice(0, 4)).toEqual(['a', 'a/b', 'a/b/a.txt', 'a/b/c.txt'])
  expect(paths(withNode(added, 'a/b', '/', { name: 'a.txt', path: 'a/b/a.txt' }))).toEqual(paths(added))
  expect(paths(withoutNode(added, 'a/b/a.txt', '/'))).toEqual(paths(tree))
  expect(paths(withoutNode(tree, 'a', '/'))[0]).toBe('log_storage')
  expect(paths(withFile(tree, 'a/d/e.txt', '/')).slice(0, 5)).toEqual([
    ...['a', 'a/b', 'a/b/c.txt', 'a/d', 'a/d/e.txt'],
  ])
  expect(withFile(tree, 'a/b/c.txt', '/')).toBe(tree)
})

it.each([
  ['/', ['a.txt', 'b.txt', 'B.txt']],
  ['\\', ['a.txt', 'B.txt']],
] as const)('takes names for one as the host with "%s" in its paths does', (separator, files) => {
  const added = withNode(tree, '', separator, { name: 'new.txt', path: 'new.txt' })
  const moved = withMovedNode(added, 'new.txt', { folder: '', name: 'B.txt' }, separator)
  expect(paths(moved).slice(-files.length)).toEqual(files)
})

it('a folder that is being read, or could not be, holds nothing yet', () => {
  const waiting = withFolder(tree, 'a/b', '/', { state: 'loading' })
  expect(waiting[0]?.children?.[0]).toMatchObject({ state: 'loading', children: [] })
  const read = withFolder(waiting, 'a/b', '/', { entries: [] })
  expect(read[0]?.children?.[0]).toMatchObject({ state: undefined, children: [] })
})
