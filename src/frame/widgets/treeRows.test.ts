/*
 * Sends one small tree, with a filled, a loading, a failed and an empty folder, through `rowsOf`
 * and `searchTree`, and flattens the results to plain strings.
 */
import { expect, it } from 'vitest'
import { rowsOf, searchTree, type TreeItem } from './treeRows'

interface Entry extends TreeItem<Entry> {
  children?: Entry[]
}

const file = (path: string): Entry => ({ path, name: path.split('/').at(-1)! })
const folder = (path: string, children: Entry[] = [], state?: Entry['state']): Entry => ({
  ...file(path),
  children,
  state,
})
const tree = [
  folder('MPmissions', [folder('MPmissions/db', [file('MPmissions/db/types.xml')])]),
  folder('logs', [], 'loading'),
  folder('keys', [], 'failed'),
  folder('empty'),
  file('server.cfg'),
]

it('lists what lies in open folders, and says why one shows nothing', () => {
  // `MPmissions/db` isn't in the set, so its file has no line. `logs` is still loading and gets
  // nothing below it, while `keys` and `empty` get a note one level deeper.
  const rows = rowsOf(tree, new Set(['MPmissions', 'logs', 'keys', 'empty']))
  expect(rows.map(({ item, level, note }) => [level, note ?? item.name].join(' '))).toEqual([
    ...['1 MPmissions', '2 db', '1 logs', '1 keys', '2 failed', '1 empty', '2 empty', '1 server.cfg'],
  ])
})

// `mpm` matches the top folder, which stays whole; `TYPES` matches only the file, which keeps both
// folders above it.
it.each([
  ['', ['MPmissions', 'MPmissions/db', 'MPmissions/db/types.xml', 'logs', 'keys', 'empty', 'server.cfg']],
  ['mpm', ['MPmissions', 'MPmissions/db', 'MPmissions/db/types.xml']],
  ['TYPES', ['MPmissions', 'MPmissions/db', 'MPmissions/db/types.xml']],
  ['root', []],
])('a search for "%s" leaves %j', (text, paths) => {
  const flat = (items: readonly Entry[]): string[] =>
    items.flatMap(({ path, children = [] }) => [path, ...flat(children)])
  expect(flat(searchTree(tree, text))).toEqual(paths)
})
