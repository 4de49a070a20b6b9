/*
 * Checks which pages offeredPages grants for given rights, agent version and developer mode. A
 * helper reduces its result to the names of the pages offered, in the order of the returned
 * object, which the expected lists must therefore follow.
 */
import { expect, it } from 'vitest'
import { offeredPages } from './agentPages'

const pagesFor = (rights: string[], version?: string, isDeveloper = false, hasOwnServers = false) =>
  Object.entries(
    offeredPages({
      // '*' grants every key here, which lets the last test show that rights alone don't bring up
      // applications.
      may: key => rights.includes(key) || rights.includes('*'),
      hasOwnServers,
      version,
      isDeveloper,
    }),
  ).flatMap(([page, isOffered]) => (isOffered ? [page] : []))

// The versions sit on both sides of each threshold: 1.1.4 and 1.1.5 for the dashboard, 1.1.39 and
// 1.1.40 for the settings.
it.each([
  [['server.list', 'server.view'], '1.1.5', ['dashboard', 'servers']],
  [['server.list', 'server.view'], '1.1.4', ['servers']],
  [['server.list', 'server.view'], undefined, ['servers']],
  [['agent.system_info'], '1.1.56', ['system', 'settings']],
  [['users.audit'], '1.1.56', ['system', 'users', 'settings']],
  [['titles.status'], '1.1.56', ['system', 'settings']],
  [['titles.status', 'titles.request'], '1.1.56', ['system', 'titles', 'settings']],
  [['server.update'], '1.1.39', []],
  [['server.update'], '1.1.40', ['system', 'settings']],
  [['application.list'], '1.1.56', []],
])('with %j on an agent %s the operator finds %j', (rights, version, pages) => {
  expect(pagesFor(rights, version)).toEqual(pages)
})

it('offers the servers to whoever may see a single one', () => {
  expect(pagesFor([], '1.1.56', false, true)).toEqual(['dashboard', 'servers'])
})

it('offers applications and the settings of older agents to developers', () => {
  expect(pagesFor(['application.list'], '1.1.0', true)).toEqual(['system', 'applications', 'settings'])
  expect(pagesFor(['root.internals'], '1.1.0', true)).toEqual(['system', 'settings'])
  expect(pagesFor(['*'], '1.1.56')).not.toContain('applications')
})
