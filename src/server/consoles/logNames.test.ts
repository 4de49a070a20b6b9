import { expect, it } from 'vitest'
import { readListing } from '@/core/servers/serverFiles'
import { findProfileFolder, newestArmaLog } from './armaLogs'
import { newestRustLog } from './rustLogs'

it.each([
  [['-config', 'cfg.json', '-profile', 'C:\\srv\\deployments\\abc\\profile'], ['profile']],
  [['-profile', ' "C:\\srv\\Deployments\\ABC\\my profile\\" '], ['my profile']],
  [["-profile='/srv/deployments/abc'"], []],
  [['-profile /home/abc/x/abc/a/b'], ['a', 'b']],
  [['-profile=C:\\srv\\deployments\\other\\profile'], undefined],
  [['-profile=C:\\deployments\\abc\\deployments\\abc\\x'], ['deployments', 'abc', 'x']],
  [['-profile'], undefined],
  [[], undefined],
])('finds the profile in %j', (parameters, folder) => {
  expect(findProfileFolder(parameters, 'abc')).toEqual(folder)
})

it.each([
  [
    { 'logs_2024-05-01_10-00-00': {}, 'logs_2024-05-02_08-00-00': {}, 'console.log': true },
    'logs_2024-05-02_08-00-00\\console.log',
  ],
  [{ 'error.log': true, 'Console.log': true }, 'Console.log'],
  [{ old: { 'console.log': true } }, 'old\\console.log'],
  [{ 'error.log': true }, undefined],
])('finds the newest log of Arma Reforger in %j', (filetree, log) => {
  const entries = readListing({ filetree }, { root: 'profile\\logs', separator: '\\' })
  expect(newestArmaLog(entries, '\\')).toBe(log && `profile\\logs\\${log}`)
})

it('finds the newest log of Rust', () => {
  const logs = ['2024-05-02T09-15-00.log', '2024-05-01T10-00-00.log', 'backup.log']
  const names = ['zzz.log', ...logs.map(log => `VelmoraRustLogfile-${log}`)]
  expect(newestRustLog(names)).toBe('VelmoraRustLogfile-2024-05-02T09-15-00.log')
  expect(newestRustLog(['server.log'])).toBeUndefined()
})
