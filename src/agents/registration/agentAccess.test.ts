/*
 * Checks that hostIn strips blanks, scheme, port and path, yet leaves the colons of a bare IPv6
 * address alone.
 */
import { expect, it } from 'vitest'
import { hostIn } from './agentAccess'

it.each([
  ['10.0.0.7 ', '10.0.0.7'],
  ['http://10.0.0.7', '10.0.0.7'],
  ['wss://games.example.com:8000/ws', 'games.example.com'],
  ['games.example.com:8000/ws', 'games.example.com'],
  ['fd00::7', 'fd00::7'],
  ['https://[fd00::7]:8000/', '[fd00::7]'],
])('"%s" names the host %s', (typed, host) => expect(hostIn(typed)).toBe(host))
