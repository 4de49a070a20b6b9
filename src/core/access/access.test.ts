import { afterEach, expect, it } from 'vitest'
import { dropConnection, linkManagerStore, newConnection, storeConnection } from '@/core/connections/registry'
import { hasAnyPermission, hasPermission, hasPermissions, serverInScope } from './permissions'
import { isAgentVersionAtLeast } from './versions'

afterEach(() => {
  dropConnection('Alpha')
  linkManagerStore(undefined)
})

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
  expect(hasPermission('server.start', server, 'Other')).toBe(false)
})

it('combines keys', () => {
  storeConnection(newConnection({ name: 'Alpha', permissions: ['a', 'b'] }))
  const ask = (check: typeof hasPermissions, keys: string[]) => check(keys, undefined, 'Alpha')
  expect([['a', 'b'], ['a', 'c'], []].map(keys => ask(hasPermissions, keys))).toEqual([true, false, true])
  expect([['c', 'b'], ['*'], []].map(keys => ask(hasAnyPermission, keys))).toEqual([true, false, false])
})

it('asks about the server in view unless another one is named', () => {
  expect([serverInScope('', { id: '5' }), serverInScope('7', { id: '5' }), serverInScope()]).toEqual([
    '5',
    '7',
    null,
  ])
})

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
