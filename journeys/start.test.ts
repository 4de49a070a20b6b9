import { describe } from 'vitest'
import { expect, test } from './harness/test'

describe.each(['desktop', 'browser'] as const)('in %s mode', mode => {
  test.override('mode', mode)

  test('the manager signs in to a saved agent and opens its screens', async ({ app, agent }) => {
    await app.openAgent()
    await agent.received('request_agent_health')
    await expect.poll(() => app.page.url()).toMatch(/#\/agent\/game-host$/)
    expect(agent.requests.slice(0, 3).map(request => request.action)).toEqual([
      ...['whoami', 'request_system_info', 'proxy'],
    ])
  })
})
