/*
 * Follows the list of agents through the page: its order, removals, changes written by another
 * manager, reconnecting, renaming, and saved data that can not be read. One test is about the news
 * and the changelog that the maker publishes. Each test drives the page through `app`, mostly
 * against the simulated `agent`, and the groups override `stored` or `mode` to set the state that
 * the page starts from. Answers are held back or refused to keep a passing state in view long
 * enough to be checked.
 */
import { describe } from 'vitest'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'
import type { App } from './harness/app'

const order = (app: App) => app.page.getByRole('article').getByRole('heading').allInnerTexts()
/**
 * A heading can hold more lines than the title, so only its first line is compared. The texts are
 * read at once without waiting, so callers wait for the list first or poll.
 */
const titles = async (app: App) => (await order(app)).map(text => text.split('\n')[0])
/**
 * Access data for agents that are meant to stay unreachable; the test below expects alpha to
 * report just that.
 */
const away = { url: 'ws://127.0.0.1:9/ws', username: 'root', password: 'x' }

describe('with several agents', () => {
  test.override('stored', async ({ agent }) => ({
    agents: [
      { name: 'alpha', ...away },
      { name: AGENT, url: agent.url, ...agent.credentials },
      { name: 'charlie', displayName: 'Köln / #1?', ...away },
    ],
  }))

  test('order and removals outlast a restart, and only what was saved is reported', async ({
    app,
    agent,
  }) => {
    await app.rowWith(AGENT).sees('Connected')
    await app.rowWith('alpha').sees('The agent is not reachable over the network.')
    // Cards go by the name on display: the agent saved as charlie is found as 'Köln / #1?'.
    const card = (name: string) => app.page.getByRole('article', { name, exact: true })

    await app.page.evaluate(() => {
      const { connectionsPersist } = desktopAPI!
      const { write } = connectionsPersist
      // The first call puts the real function back before it throws, so one save fails and the
      // next one goes through.
      connectionsPersist.write = async () => {
        connectionsPersist.write = write
        throw new Error('disk full')
      }
    })
    app.expectError(/disk full/)
    await card('Köln / #1?').dragTo(card('alpha'))
    await app.sees('Could not save agent order. Changes may be lost.')
    // After the failed save the card is back in its old place, which lets the same drag be tried
    // again.
    expect(await titles(app)).toEqual(['alpha', AGENT, 'Köln / #1?'])

    await card('Köln / #1?').dragTo(card('alpha'))
    await app.sees('Moved Köln / #1? to new position')
    await app.rowWith(AGENT).press('Menu')
    await app.press('Remove')
    await app.sees(`Agent "${AGENT}" removed`)
    // Removing an agent has to end its session too, which is counted on the agent's side.
    await expect.poll(() => agent.sessions.size).toBe(0)

    await app.page.reload()
    // Waiting for this row makes sure that the list is drawn again before its titles are read.
    await app.rowWith('alpha').sees('Error')
    expect(await titles(app)).toEqual(['Köln / #1?', 'alpha'])
  })
})

test('agents come, move and go as another manager decides', async ({ app, agent }) => {
  // Saves a list past the page's own controls, as another manager would. The position becomes the
  // hierarchy: write('charlie', 'bravo') gives charlie 0 and bravo 1.
  const write = async (...names: string[]) => {
    const list = names.map((name, hierarchy) => ({ ...agent.credentials, name, hierarchy, url: agent.url }))
    await app.page.evaluate(list => desktopAPI!.connectionsPersist.write(list), list)
  }
  await app.rowWith(AGENT).sees('Connected')
  await write('bravo', 'charlie')
  await app.rowWith('charlie').sees('Connected')
  expect(await titles(app)).toEqual(['bravo', 'charlie'])
  await write('charlie', 'bravo')
  await expect.poll(() => titles(app)).toEqual(['charlie', 'bravo'])

  const card = (name: string) => app.page.getByRole('article', { name, exact: true })
  // The drag is made of single mouse steps so that the list can change while the card is held.
  // From charlie, bravo it becomes alpha, charlie, bravo; dropping bravo on alpha then has to give
  // bravo, alpha, charlie.
  await card('bravo').hover()
  await app.page.mouse.down()
  await card('charlie').hover()
  await write('alpha', 'charlie', 'bravo')
  await card('alpha').hover()
  await app.page.mouse.up()
  await app.sees('Moved bravo to new position')
  expect(await titles(app)).toEqual(['bravo', 'alpha', 'charlie'])
  await app.rowWith('alpha').sees('Connected')

  await write('bravo')
  await expect.poll(() => titles(app)).toEqual(['bravo'])
  // All three entries lead to the same agent, so the sessions of the two that were removed must be
  // closed.
  await expect.poll(() => agent.sessions.size).toBe(1)
})

describe('with a hundred agents', () => {
  // away-0 to away-98 come before the one agent that answers, which makes a hundred.
  const others = Array.from({ length: 99 }, (_, number) => ({ name: `away-${number}`, ...away }))
  test.override('stored', async ({ agent }) => ({
    agents: [...others, { name: AGENT, url: agent.url, ...agent.credentials }],
  }))

  test('the last one opens long before the manager has looked for all others', async ({ app }) => {
    // Its turn has not come yet, and Access has to work without waiting for the agents before it.
    await app.rowWith(AGENT).sees('Checking...')
    await app.rowWith(AGENT).press('Access')
    await app.sees('System Metrics')
  })
})

test('an agent counts as reconnected once it is signed in again', async ({ app, agent }) => {
  await app.rowWith(AGENT).sees('Connected')
  await agent.received('agent_statistics')
  // Held only after the first sign-in is through, so it catches the whoami of the reconnection,
  // which is the second one.
  const signIn = agent.hold('whoami')
  await app.rowWith(AGENT).press('Menu')
  await app.press('Re-connect')
  await agent.received('whoami', 2)
  await app.rowWith(AGENT).sees('Signing in to the agent...')
  // count() looks once and does not wait: the message must not be there while the sign-in is still
  // held.
  expect(await app.page.getByText('Reconnected successfully').count()).toBe(0)
  signIn.release()
  await app.sees('Reconnected successfully')

  // Changed on the agent alone, so the manager signs in with the old password and is rejected.
  agent.users.first.password = 'changed'
  await app.rowWith(AGENT).press('Menu')
  await app.press('Re-connect')
  await app.sees('Reconnection failed')
  await app.rowWith(AGENT).sees('The agent rejected this session. Verify username and password.')
})

describe('an agent whose host was typed in capitals', () => {
  // Parsing a URL puts its host in lower case, so the saved text differs from the parsed address.
  test.override('stored', async ({ agent }) => ({
    agents: [{ name: AGENT, url: agent.url.replace('127.0.0.1', 'LOCALHOST'), ...agent.credentials }],
  }))

  test('gets another name, and still answers what it was asked before', async ({ app, agent }) => {
    const server = agent.addServer({ state: 'server.stopped' })
    // The answer is held until the agent has its new name, so it arrives after the change and
    // still has to be reported.
    const backup = agent.hold('create_backup')
    await app.openServer(server.id, 'Backups')
    await app.press('Create manual backup')
    await agent.received('create_backup')
    await app.open(`/agents/${AGENT}/update`)
    await app.fill('Display Name', 'Cologne')
    await app.press('Complete')
    await app.sees('"Cologne" updated successfully')
    backup.release()
    await app.sees('Backup created')
  })
})

describe('an agent with a label of any characters that waits to be opened', () => {
  // These characters have a meaning in an address. The %20 is plain text here, so its percent sign
  // is encoded as well and becomes %2520.
  const label = 'Köln/1 #a?b%20'
  test.override('stored', async ({ agent }) => ({
    agents: [{ name: label, url: agent.url, ...agent.credentials, autoConnect: false }],
  }))

  test('signs in and opens, and takes other access data only when they work', async ({ app, agent }) => {
    await app.rowWith(label).sees('Available')
    await app.press('Access')
    await expect.poll(() => app.page.url()).toContain(`#/agent/${encodeURIComponent(label)}`)

    await app.page.reload() // after which it waits again
    await app.rowWith(label).press('Menu')
    await app.within(label).press('Settings')
    await app.sees(`Update Agent "${label}"`)
    await app.fill('Display Name', 'Cologne')
    await app.fill('Password', 'changed')
    await app.press('Complete')
    await app.sees('Your credentials have been rejected by the Agent.')
    // The form is still open with what was typed, so once the agent knows the new password the
    // same button succeeds.
    agent.users.first.password = 'changed'
    await app.press('Complete')
    await app.sees('"Cologne" updated successfully')
    await app.rowWith('Cologne').sees('Connected')
    // The name stays what it was when the agent was first saved; only displayName takes the new
    // one.
    expect(await app.page.evaluate(() => desktopAPI!.connectionsPersist.read())).toMatchObject([
      { name: label, displayName: 'Cologne', password: 'changed', autoConnect: false, hierarchy: 0 },
    ])
  })
})

test('what the maker publishes is shown without what could act', async ({ app, outside }) => {
  const messages = [
    { id: 7, severity: 'error', title: 'Steam is down', message: 'Since 10:00 UTC' },
    { id: 8, title: 'Game servers close on Friday' },
  ]
  outside.replies['GET /v1/manager/status'] = { body: { status_messages: messages } }
  outside.replies['GET /changelog.rss'] = { status: 503 }
  await app.sees('Connect Agent')
  await app.page.reload()
  await app.within('Steam is down').root.getByRole('button', { name: 'Dismiss' }).dblclick()
  await app.missesText('Steam is down')
  await app.sees('Game servers close on Friday') // not dismissed by the second click
  await app.page.reload()

  await app.press('Changelog')
  await app.sees('Could not load the changelog.')
  // The samples that have to go are inline handlers, scripts, an image, a form, a drawing and
  // links that are not to the web. The capitals in HTTPS: check that a good link is kept whatever
  // the case of its scheme.
  const body = `<p onclick="alert(1)">Faster <a href="HTTPS://help.example/a">lists</a>
    <a href="javascript:alert(1)">bad</a> <a href="#/settings">own</a></p><script>alert(1)</script>
    <img src="data:image/svg+xml,x"><form action="https://x.example"><input></form><svg onload="alert(1)"></svg>`
  outside.replies['GET /changelog.rss'] = {
    body: `<rss xmlns:content="http://purl.org/rss/1.0/modules/content/"><channel>
      <item><title>Version 1.2</title><link>javascript:alert(1)</link><pubDate>Fri, 02 Jan 2026 00:30:00 +0100</pubDate>
      <description>short</description><content:encoded><![CDATA[${body}]]></content:encoded></item>
      <item><description>without a title</description></item></channel></rss>`,
  }
  await app.press('Try again')
  // Half past midnight at +0100 is 23:30 of the day before in UTC, hence the first of the month
  // and not the second.
  await app.sees('Jan 1, 2026')
  await app.press(/Version 1.2/)
  await app.sees('Faster')
  // It was dismissed before the last reload, so the dismissal must have been stored.
  expect(await app.page.getByText('Steam is down').count()).toBe(0)
  const entry = app.page.getByRole('dialog').getByRole('listitem')
  // The feed has two items, and the one without a title is left out.
  expect(await entry.count()).toBe(1)
  const article = await entry.locator('.article').innerHTML()
  // The web link gains target and rel; the two others keep their text but lose their href.
  expect(article.replace(/\s+/g, ' ').trim()).toBe(
    '<p>Faster <a href="HTTPS://help.example/a" target="_blank" rel="noopener noreferrer">lists</a> ' +
      '<a>bad</a> <a>own</a></p>',
  )
  // The item's own link is a javascript: address, so no link to the full post is offered.
  expect(await entry.getByText('Open full post').count()).toBe(0)
})

describe('saved agents that can not be read', () => {
  test.override('mode', 'browser')

  test('are named as such, kept, and there again once they can be', async ({ app }) => {
    app.expectError(/could not be read/)
    const { page } = app
    await app.rowWith(AGENT).sees('Available')
    // The script runs anew on each later load, ahead of the page's own scripts, and makes reading
    // this one key fail. unlock() repairs only the page that is open, so the second reload is
    // locked again.
    await page.addInitScript(() => {
      const { getItem } = Storage.prototype
      Storage.prototype.getItem = function (key) {
        if (key === 'websocketConnections') throw new Error('locked')
        return getItem.call(this, key)
      }
      Object.assign(globalThis, { unlock: () => (Storage.prototype.getItem = getItem) })
    })
    const unlock = () => page.evaluate('unlock()')

    await page.reload()
    await app.sees('The saved agents could not be read')
    await unlock()
    await app.press('Try again')
    await app.rowWith(AGENT).sees('Available')

    await page.reload()
    await app.sees('Try again')
    // The other way out, without 'Try again': the start page names the fault too, and going back
    // to the list reads it once more.
    await app.open('/home')
    await app.sees('Welcome to Torvex Velmora Manager')
    await app.sees('The saved agents could not be read')
    await unlock()
    await app.open('/')
    await app.rowWith(AGENT).sees('Available')
  })

  test('are put aside when they are damaged', async ({ app }) => {
    await app.rowWith(AGENT).sees('Available')
    await app.page.evaluate(() => localStorage.setItem('websocketConnections', '[{"name":'))
    await app.page.reload()
    await app.sees('Install an Agent on a host')
    await app.sees(/empty list. The damaged one was kept as websocketConnections\.damaged/)
    // Looks through the stored values rather than the keys, so it holds whatever the full name of
    // the kept copy is.
    expect(await app.page.evaluate(() => Object.values(localStorage))).toContain('[{"name":')
  })
})
