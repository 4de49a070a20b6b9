/*
 * Checks which name an agent's card shows and whether it is marked private.
 */
import { expect, it } from 'vitest'
import { agentTitle } from './agentTitle'

const host = { systemInfo: { system: { hostname: 'fra-game-01' } } }

// The host's own name replaces an address and is private itself. "LocalHost" says nothing in any
// case of letters, so the address stays. A public address given as a name is kept too, but marked
// private.
it.each([
  ['a given name', { name: 'a', displayName: ' Frankfurt ', ...host }, 'Frankfurt', false],
  ['a private address', { name: 'a', displayName: '10.0.0.7', ...host }, 'fra-game-01', true],
  [
    'the label when that is the address',
    { name: 'game.example', hostname: 'GAME.example', ...host },
    'fra-game-01',
    true,
  ],
  ['an address without a host name', { name: '10.0.0.7' }, '10.0.0.7', true],
  [
    'an address whose host calls itself "localhost"',
    { name: '10.0.0.7', systemHealth: { system: { hostname: 'LocalHost' } } },
    '10.0.0.7',
    true,
  ],
  [
    'a public address that somebody gave as a name',
    { name: 'a', displayName: '203.0.113.9' },
    '203.0.113.9',
    true,
  ],
])('names an agent by %s', (_, agent, title, isPrivate) => {
  expect(agentTitle(agent)).toEqual({ title, isPrivate })
})
