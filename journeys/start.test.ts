import { describe } from 'vitest'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

describe.each(['desktop', 'browser'] as const)('in %s mode', mode => {
  test.override('mode', mode)

  test('the manager signs in to a saved agent and shows it connected', async ({ app, agent }) => {
    await app.openAgent()
    await agent.received('request_agent_health')
    await app.open('/')
    await app.rowWith(AGENT).sees('Connected')
    expect(agent.sessions.size).toBe(1)
    expect(agent.requests.slice(0, 3).map(request => request.action)).toEqual([
      ...['whoami', 'request_system_info', 'proxy'],
    ])
  })

  test('a page that is loaded again shows the same screen of the agent', async ({ app }) => {
    await app.openAgent()
    await app.sees('Used:')
    await app.page.reload()
    await app.sees('Used:')
  })
})

describe('without the host', () => {
  test.override('mode', 'browser')

  test('a screen that could not be loaded says so, and opens at the next try', async ({ app }) => {
    app.expectError(/The screen could not be loaded/)
    const screen = /AgentRegistration.*\.js/
    await app.sees('Connect Agent') // a page that still loads can slip past the route
    await app.page.route(screen, route => route.abort())
    await app.press('Connect Agent')
    await app.sees('This screen could not be loaded.')
    await app.page.unroute(screen)
    await app.press('Connect Agent')
    await app.sees('Host')
  })

  test('so does the first screen', async ({ app }) => {
    app.expectError(/The screen could not be loaded/)
    const { page } = app
    const screen = /ApplicationSettings.*\.js/
    await app.sees('Connect Agent')
    await page.route(screen, route => route.abort())
    await page.evaluate(() => history.replaceState(null, '', '#/settings'))
    await page.reload()
    await app.press('Try again')
    await app.sees('This could not be loaded')
    await page.unroute(screen)
    await app.press('Try again')
    await app.sees('Appearance')
  })

  test('so does a tab, which opens at the next try or when it is chosen again', async ({ app, agent }) => {
    const tab = /ServerEvents.*\.js/
    await app.sees('Connect Agent')
    await app.page.route(tab, route => route.abort())
    await app.openServer(agent.addServer().id, 'Server Events')
    await app.sees('This could not be loaded')
    await app.press('Overview')
    await app.press('Server Events')
    await app.press('Try again')
    await app.sees('This could not be loaded')
    await app.page.unroute(tab)
    await app.press('Overview')
    await app.press('Server Events')
    await app.sees('No results found')
  })

  test('an agent that is away when its screen is loaded again is not waited for', async ({ app, agent }) => {
    app.expectError(/WebSocket/)
    await app.openAgent()
    await app.sees('Used:')
    await agent.goAway()
    await app.page.reload()
    await app.sees('Connect Agent')
    await app.missesText('Waiting for Agent...')
  })

  test('nothing shows before the texts of the chosen language are there', async ({ app }) => {
    const { page } = app
    await app.sees('Connect Agent')
    let release = () => {}
    const held = new Promise<void>(done => (release = done))
    await page.route(/assets\/de-.*\.js/, async route => {
      await held
      await route.continue()
    })
    await page.evaluate(() => localStorage.setItem('app-language', 'de'))
    await page.reload({ waitUntil: 'commit' })
    const button = page.locator('[data-tour=add-agent-button]')
    await button.waitFor()
    // A trial press fails on what lies above the button: the loading screen.
    await expect(button.click({ trial: true, timeout: 500 })).rejects.toThrow('intercepts pointer events')
    release()
    await app.press('Agenten verbinden')
  })
})
