import { expect, it } from 'vitest'
import { movedDeployment, readListing, separatorIn, type Separator } from './serverFiles'

const inside = { 'a.log': true, old: { 'b.log': true } }

it.each([
  ['full paths', { 'profiles\\a.log': true, 'profiles\\old': { 'profiles\\old\\b.log': true } }],
  [
    'paths in the spelling of the disk',
    { Profiles: { 'Profiles\\a.log': true, 'Profiles\\old': inside.old } },
  ],
  ['bare names', inside],
  ['one key for the root', { profiles: inside }],
])('reads a folder that is listed by %s', (_, filetree) => {
  const [log, old] = readListing({ filetree }, { root: 'profiles', separator: '\\' })
  expect(log).toEqual({ name: 'a.log', path: 'profiles\\a.log', isFolder: false, entries: [] })
  expect(old).toMatchObject({ isFolder: true, entries: [{ path: 'profiles\\old\\b.log' }] })
})

it.each<[string, Separator, string?]>([
  ['C:\\srv\\Deployments\\ABC\\profile', '\\', 'C:\\srv\\Deployments\\new\\profile'],
  ['-config "/srv/deployments/abc/a b.json" -x', '/', '-config "/srv/deployments/new/a b.json" -x'],
  ['-profile=deployments/abc -maxFPS 60', '/', '-profile=deployments/new -maxFPS 60'],
  ['-profile deployments/abc', '/', '-profile deployments/new'],
  ['/srv/my deployments/abc', '/'],
  ['/srv/deployments/ABC', '/'],
  ['/srv/deployments/abc-2/abc', '/'],
  ['/srv/deployments/abc old/x', '/'],
  ['/srv/my-deployments/abc/x', '/'],
  ['/srv/deployments/shared/abc', '/'],
])('%s (%s) reads for another server as %s', (text, separator, moved = text) => {
  expect(movedDeployment(text, 'abc', 'new', separator)).toBe(moved)
})

it('looks through a long run of blanks at once', () => {
  const blanks = ' '.repeat(200_000)
  expect(movedDeployment(`-x${blanks}deployments/abc${blanks}`, 'abc', 'new', '/')).toContain('/new')
})

it('reads lists, and what an agent tells about files', () => {
  const paths = (parameters: unknown) => readListing(parameters, { root: 'logs' }).map(({ path }) => path)
  expect(paths({ files: ['a.log', { name: 'b.log' }, { path: 'logs/c.log' }, null] })).toEqual([
    ...['logs/a.log', 'logs/b.log', 'logs/c.log'],
  ])
  expect(paths(undefined)).toEqual([])

  const facts = { mimetype: 'text/plain', file_size: 0, modified: 1_714_557_600 }
  const [file, folder] = readListing({ filetree: { 'a.txt': facts, b: { 'b/file_size': facts } } })
  expect(file).toMatchObject({ isFolder: false, facts })
  expect(folder).toMatchObject({ isFolder: true, entries: [{ path: 'b/file_size' }] })
})

it('a name may hold a backslash, but not on Windows', () => {
  const filetree = { 'a\\b.txt': true }
  expect(readListing({ filetree })[0]).toMatchObject({ name: 'a\\b.txt', path: 'a\\b.txt' })
  expect(readListing({ filetree }, { separator: '\\' })[0]).toMatchObject({ name: 'b.txt' })
})

it.each([
  [{ 'a.txt': true, mods: { 'mods\\b': {} } }, '', '\\'],
  [{ 'a\\b.txt': true, mods: { 'mods/c\\d.txt': true } }, '', '/'],
  [{ 'a\\b.txt': true, mods: {} }, '', undefined],
  [{ 'Mods\\a\\b.txt': true }, 'mods/a', '\\'],
])('finds in %j of the folder %j what stands between names', (filetree, root, separator) => {
  expect(separatorIn({ filetree }, root)).toBe(separator)
})
