/*
 * Runs the two concealment checks over values, names and settings. The first table varies the
 * value under a name that says nothing by itself, the second varies name and settings too, and the
 * last test covers the single-field check.
 */
import { expect, it } from 'vitest'
import { shouldConcealConfigValue, shouldConcealValue } from './concealment'

const hideAll = { hideIpAddresses: true, hidePasswords: true }

// The value counts as a whole: a sentence that mentions a host name stays visible, while
// dayzOffline.chernarusplus has the shape of a host name and is hidden.
it.each([
  ['localhost', true],
  ['LocalHost:2302', true],
  ['203.0.113.24', true],
  [' 203.0.113.24:2302 ', true],
  ['203.0.113.256', false],
  ['1.28.160049', false],
  ['[::1]:2302', true],
  ['::1', true],
  ['2001:db8:0:0:0:0:0:1', true],
  ['1:::2', false],
  ['1::2::3', false],
  ['13:45', false],
  ['fra-03.gs.example.net', true],
  ['fra-03.gs.example.net:2302', true],
  ['https://fra-03.gs.example.net:8443/a b', false],
  ['https://fra-03.gs.example.net:8443/mods?x=1', true],
  ['wss://[2001:db8::1]:9000/ws', true],
  ['file:///srv/mods', false],
  ['steam://open', false],
  ['dayzOffline.chernarusplus', true],
  ['mpmissions/dayz.example.net', false],
  ['script_2026.LOG', false],
  ['-bad-.example.net', false],
  ['Welcome to example.net', false],
  ['survivor', false],
  [2302, false],
])('a setting that reads %s is an address: %s', (value, concealed) => {
  expect(shouldConcealConfigValue('motd', value, hideAll)).toBe(concealed)
})

// The password test reads the whole path, so passwords.admin is hidden; the address test reads
// only the last part, so address.port is not. The exemption of hostname depends on its lower case.
it.each([
  ['hostname', '203.0.113.24', hideAll, false],
  ['server.hostname', '203.0.113.24', hideAll, false],
  ['Hostname', '203.0.113.24', hideAll, true],
  ['serverPASSWORD', 'x', hideAll, true],
  ['passwords.admin', 12, hideAll, true],
  ['serverPassword', 'x', { hideIpAddresses: true }, false],
  ['serverPassword', '  ', hideAll, false],
  ['rcon.IP', 'any', hideAll, true],
  ['bindAddress', 'any', hideAll, true],
  ['address.port', 'any', hideAll, false],
  ['bindAddress', 'any', { hidePasswords: true }, false],
  ['bindAddress', 'any', { hideIpAddresses: 1 }, true],
  [undefined, '::1', hideAll, true],
  [3, 'x', hideAll, false],
])('%s = %s with %o is concealed: %s', (key, value, settings, concealed) => {
  expect(shouldConcealConfigValue(key, value, settings)).toBe(concealed)
})

it('a single field is concealed only by a setting that is exactly on', () => {
  expect(shouldConcealValue('ip', '10.0.0.1', { hideIpAddresses: true })).toBe(true)
  // Here 'yes' is not enough, though the check for configuration entries takes any truthy setting.
  expect(shouldConcealValue('ip', '10.0.0.1', { hideIpAddresses: 'yes', hidePasswords: true })).toBe(false)
  expect(shouldConcealValue('password', ' ', hideAll)).toBe(false)
})
