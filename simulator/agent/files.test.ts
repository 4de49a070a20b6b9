/*
 * Checks that a file tree is listed in several forms, that a move takes a folder's contents along,
 * and that unpacking a packed archive gives the same files back. The first group shares one tree,
 * so a test that changes files has to work on a copy.
 */
import { describe, expect, it } from 'vitest'
import { packZip, unpackZip } from '../../scripts/packaging/zip'
import { FileTree } from './fileTree'

describe('the files of a server', () => {
  const files = new FileTree()
  files.write('profiles/logs/today.log', 'started')
  files.write('serverDZ.cfg', 'hostname = "x";')

  it.each([
    [{}, { profiles: { 'profiles/logs': { 'profiles/logs/today.log': true } }, 'serverDZ.cfg': true }],
    [{ levels: 1 }, { profiles: {}, 'serverDZ.cfg': true }],
    [{ root: 'profiles', separator: '\\' }, { 'profiles\\logs': { 'profiles\\logs\\today.log': true } }],
    [{ root: 'profiles', form: 'bare' }, { logs: { 'today.log': true } }],
    [{ root: 'profiles/logs', form: 'wrapped' }, { 'profiles/logs': { 'today.log': true } }],
  ] as const)('are listed with %o', (options, listing) => {
    expect(files.list(options)).toEqual(listing)
  })

  it('move with their folder, and never leave the server', () => {
    const copy = files.copy()
    copy.move('profiles', 'old/profiles')
    // Moved entries are deleted and set anew, so they come after `serverDZ.cfg` in the map's
    // insertion order.
    expect(copy.files()).toEqual(['serverDZ.cfg', 'old/profiles/logs/today.log'])
    expect(copy.has('profiles')).toBe(false)
    expect(() => copy.write('../../etc/passwd', 'x')).toThrow('leaves')
  })
})

it('unpacks what it packed', () => {
  const files = new Map([['maps/größe.txt', Buffer.from('ok')]])
  expect(unpackZip(packZip(files))).toEqual(files)
})
