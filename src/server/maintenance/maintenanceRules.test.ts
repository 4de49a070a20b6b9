import { expect, it, vi } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '@/core/connections/registry'
import type { ServerRecord } from '@/core/protocol/servers'
import { MINUTE } from '@/core/values/time'
import { findMigrated } from './findMigrated'
import {
  currentIgnoredPaths,
  normalizeIgnoredPaths,
  noteSavedPaths,
  serverIgnoredPaths,
} from './ignoredPaths'
import { serverIdIssue } from './serverIds'

it.each([
  ['abc', 'format', 'format'],
  ['server 1', 'format', 'format'],
  ['a'.repeat(24), undefined, undefined],
  ['a'.repeat(25), 'format', 'format'],
  [' myserver ', 'unchanged', 'unchanged'],
  ['MyServer', undefined, 'unchanged'],
  ['OTHER1', undefined, 'taken'],
  ['  ', 'empty', 'empty'],
])('"%s" as a new id on Linux: %s, on Windows: %s', (typed, linux, windows) => {
  const issue = (isWindows: boolean) => serverIdIssue(typed, 'myserver', ['myserver', 'other1'], isWindows)
  expect([issue(false), issue(true)]).toEqual([linux, windows])
})

it.each<[ServerRecord, string[]]>([
  [{ environment: { ignored_paths: [' a ', ''] }, process: { ignored_paths: ['b'] } }, ['a']],
  [{ environment: { ignored_paths: [] }, process: { ignored_paths: ['b'] } }, []],
  [{ environment: { ignored_paths: 'mods/keep' } }, ['mods/keep']],
  [{ environment: { ignored_paths: '["a","b"]' } }, ['a', 'b']],
  [{ environment: { ignored_paths: '42' }, process: { ignored_paths: ['b'] } }, ['b']],
  [{ process: { updateWhileUp: { ignored_paths: ['new'] }, ignored_paths: ['old'] } }, ['new']],
  [{}, []],
])('the paths that %j leaves alone are %j', (record, paths) => {
  expect(serverIgnoredPaths(record)).toEqual(paths)
})

it('saved paths stand for a minute, as long as the record has those from before', () => {
  vi.useFakeTimers()
  const shownWith = (...ignored_paths: string[]) =>
    currentIgnoredPaths('dayz', { environment: { ignored_paths } })
  noteSavedPaths('dayz', ['old'], ['old', 'new'])
  expect([shownWith('old'), shownWith('old', 'new'), shownWith('old')]).toEqual([
    ['old', 'new'],
    ['old', 'new'],
    ['old'],
  ])
  noteSavedPaths('dayz', ['old'], [])
  vi.advanceTimersByTime(60_000)
  expect(shownWith('old')).toEqual(['old'])
  vi.useRealTimers()
})

it('sends each path once', () => {
  expect(normalizeIgnoredPaths([' a', 'a', '', 'b'])).toEqual(['a', 'b'])
})

it('waits two minutes for an agent that is gone while it changes an id', async () => {
  vi.useFakeTimers()
  storeConnection(newConnection({ name: 'a' }))
  const end = vi.fn()
  void findMigrated('a', 'old', 'new').then(end)
  await vi.advanceTimersByTimeAsync(2 * MINUTE - 1)
  expect(end).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(end).toHaveBeenCalledWith(expect.objectContaining({ error: 'expired' }))
  dropConnection('a')
  vi.useRealTimers()
})
