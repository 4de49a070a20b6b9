/*
 * Checks `isLocalOrPrivateHost` against two tables of host texts, one expected to be local or
 * private, the other not.
 */
import { describe, expect, it } from 'vitest'
import { isLocalOrPrivateHost } from './localHosts'

describe('a host that the gateway can not reach', () => {
  it.each([
    ...['localhost', 'LOCALHOST.', ' 127.0.0.1 ', '10.1.2.3', '172.20.0.1', '192.168.1.1', '100.64.0.1'],
    ...['169.254.1.1', '224.0.0.1', '0.0.0.0', '::', '[::1]', '0:0:0:0:0:0:0:1', 'fe80::1', '[FD00::1]'],
    ...['fc12:3456::', 'ff02::1', '::ffff:192.168.0.1', '::ffff:7f00:1'],
  ])('%s is one', host => expect(isLocalOrPrivateHost(host)).toBe(true))

  // 172.32 and 100.128 lie just past ranges ending at 172.31 and 100.127; malformed addresses are
  // none, even with a local prefix.
  it.each([
    ...['203.0.113.7', '172.32.0.1', '100.128.0.1', '2001:db8::1', '[2a00:1450::200e]', '::ffff:203.0.113.7'],
    ...['game.example.net', 'localhost.example.net', '', undefined, 'fd00::1::2', 'fd00:12345::', 'fe80'],
    'fd00:1:2:3:4:5:6:7:8',
  ])('%s is none', host => expect(isLocalOrPrivateHost(host)).toBe(false))
})
