/*
 * Tests the permission questions and the version comparison on connections put into the real
 * registry. The registry and the linked manager store, which names the current agent, are shared
 * by all tests, so they are reset after each one.
 */
import { afterEach, expect, it } from 'vitest'
import {
  dropConnection,
  getConnection,
  linkManagerStore,
  newConnection,
  storeConnection,
} from '../connections/registry'
import { hasAnyPermission, hasPermission, hasPermissions, questionsIn } from './permissions'
import { isAgentVersionAtLeast } from './versions'

afterEach(() => {
  dropConnection('Alpha')
  linkManagerStore(undefined)
})

// Once the map for single servers has an entry, it alone decides for a named server: '*' in the
// general list doesn't help on server 7. An empty map counts as none, so the general list applies.
// Server 5 and '5' are the same key, and 'constructor', which plain objects inherit, must not pass
// for a server.
it.each([
  // permissions, rights for single servers, server asked about, answer
  [['*'], { 5: ['file.read'] }, 7, false],
  [['*'], { 5: ['file.read'] }, undefined, true],
  [[], { 5: ['server.start'] }, '5', true],
  [[], { 5: ['*'] }, 5, true],
  [undefined, { 5: ['server.start'] }, 5, true],
  [undefined, { 5: ['server.start'] }, undefined, false],
  [undefined, undefined, undefined, false],
  [['server.start'], {}, 5, true],
  [['*'], { 5: ['*'] }, 'constructor', false],
])('with %j and %j, starting server %s is %s', (permissions, server_permissions, server, answer) => {
  storeConnection(newConnection({ name: 'Alpha', permissions, server_permissions }))
  expect(hasPermission('server.start', server)).toBe(false) // no agent is current
  linkManagerStore({ agent: 'Alpha' })
  expect(hasPermission('server.start', server)).toBe(answer)
  // No connection is stored under this name, and the current agent's rights must not stand in for
  // it.
  expect(hasPermission('server.start', server, 'Other')).toBe(false)
})

it('combines keys', () => {
  storeConnection(newConnection({ name: 'Alpha', permissions: ['a', 'b'] }))
  const ask = (check: typeof hasPermissions, keys: string[]) => check(keys, undefined, 'Alpha')
  // An empty list of keys is granted here, as nothing in it is refused, while `hasAnyPermission`
  // below refuses it.
  expect([['a', 'b'], ['a', 'c'], []].map(keys => ask(hasPermissions, keys))).toEqual([true, false, true])
  expect([['c', 'b'], ['*'], []].map(keys => ask(hasAnyPermission, keys))).toEqual([true, false, false])
})

it('asks about the agent and server of the screen, whichever agent is current, unless others are named', () => {
  const systemInfo = (version: string) => ({ agent: { version } })
  storeConnection(newConnection({ name: 'Alpha', server_permissions: { 5: ['a'], 6: ['b'] } }))
  storeConnection(newConnection({ name: 'Beta', permissions: ['c'] }))
  getConnection('Alpha')!.systemInfo = systemInfo('1.1.40')
  getConnection('Beta')!.systemInfo = systemInfo('1.1.5')
  linkManagerStore({ agent: 'Beta' })

  const { hasPermission, agentIsAtLeast } = questionsIn({ agent: 'Alpha', server: 5 })
  // The first and last questions fall back to server 5 of the screen; the others name server 6.
  // 'c' is a right on Beta only, so it is refused although Beta is current.
  const asked = [hasPermission('a'), hasPermission('a', 6), hasPermission('b', 6), hasPermission('c')]
  expect(asked).toEqual([true, false, true, false])
  // Naming another agent drops the screen's server, since server 5 of Alpha means nothing on Beta;
  // Beta's general list answers.
  expect([hasPermission('a', null, 'Beta'), hasPermission('c', null, 'Beta')]).toEqual([false, true])
  expect([agentIsAtLeast('1.1.40'), agentIsAtLeast('1.1.40', 'Beta')]).toEqual([true, false])
  dropConnection('Beta')
})

// Parts compare as numbers, so 3 is below 26 although it sorts after it as text. A part left out
// counts as 0, and a suffix such as '-beta' doesn't lower the version.
it.each([
  ['1.1.26', '1.1.26', true],
  ['1.1.3', '1.1.26', false],
  ['1.2', '1.1.56', true],
  ['1.1', '1.1.0', true],
  ['1.1.26-beta', '1.1.26', true],
  [undefined, '1.1.0', false],
])('version %s is at least %s: %s', (version, minimum, answer) => {
  expect(isAgentVersionAtLeast(version, minimum)).toBe(answer)
})
