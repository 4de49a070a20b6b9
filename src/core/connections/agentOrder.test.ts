/*
 * Checks the order and search of the agent list and what moving agents does to saved places. The
 * same four agents serve every search, each with a different field to be found by.
 */
import { expect, it } from 'vitest'
import { newConnection } from './registry'
import type { SavedConnection } from './savedConnections'
import { placeAgents, positionsIn, sortAgents } from './agentOrder'

const agents = [
  newConnection({ name: 'delta', displayName: 'Zulu' }),
  newConnection({ name: 'charlie', displayName: 'Alpha', ip_addr: '192.0.2.7' }),
  newConnection({ name: 'bravo', hostname: 'FRA-01.example.net' }),
  newConnection({ name: 'alpha', systemInfo: { system: { hostname: 'GAME-07' } } }),
]
/**
 * Charlie and delta have no place and both count as 999999, so their titles decide: "Alpha" before
 * "Zulu".
 */
const positions = new Map([
  ['bravo', 0],
  ['alpha', 1],
])
const find = (search: string) => sortAgents(agents, search, positions).map(({ name }) => name)

// Blanks alone mean no search, but otherwise the text isn't trimmed, so "alpha " finds nobody.
it.each([
  ['', ['bravo', 'alpha', 'charlie', 'delta']], // those without a place come last, by the name that shows
  ['   ', ['bravo', 'alpha', 'charlie', 'delta']],
  ['ALPHA', ['alpha', 'charlie']],
  ['fra-01', ['bravo']],
  ['192.0.2', ['charlie']],
  ['game-07', ['alpha']], // as the host calls itself
  ['alpha ', []],
])('a search for "%s" finds %j', (search, names) => expect(find(search)).toEqual(names))

it('gives moved agents the first places and leaves those that a search hides', () => {
  const entry = (name: string, hierarchy: number) => ({ name, hierarchy, url: `ws://${name}/ws` })
  const saved = [entry('a', 0), entry('b', 1), entry('c', 2), entry('d', 3)] as SavedConnection[]
  // d gets 0 and b gets 1, while a and c keep 0 and 2. Places may thus repeat; sorting settles
  // such ties by title.
  const placed = placeAgents(saved, ['d', 'b'])
  expect([...positionsIn(placed)]).toEqual([
    ...[['a', 0] as const, ['b', 1] as const, ['c', 2] as const],
    ['d', 0],
  ])
  expect(placed[3]).toEqual(entry('d', 0))
})
