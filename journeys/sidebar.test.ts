import { describe } from 'vitest'
import { Part } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

test.override('mode', 'browser')

const ORDER = `agent-${AGENT}-sidebar-order`

describe('with an order of their own', () => {
  test.override('stored', {
    settings: { serverManagement: { enableCustomOrdering: true } },
    localStorage: {
      [ORDER]: JSON.stringify([
        { id: 'c', process: { rcon_password: 'old-secret' } },
        { id: 'a' },
        { id: 'x' },
      ]),
    },
  })

  test('operators put servers in order, and nothing else of them is stored', async ({ app, agent }) => {
    for (const id of ['a', 'b', 'c'])
      agent.addServer({ id, record: { process: { rcon_password: 'secret' } } })
    await app.openServer('a')
    const servers = app.page.locator('[data-tour=servers-overview]')
    await expect.poll(() => servers.innerText()).toBe('c\na\nb')

    await servers.getByRole('button').last().press('Alt+ArrowUp')
    await app.sees('Moved b to new position')
    expect(await servers.innerText()).toBe('c\nb\na')

    const stored = await app.page.evaluate(key => localStorage.getItem(key)!, ORDER)
    expect(JSON.parse(stored).map(({ id }: { id: string }) => id)).toEqual(['c', 'b', 'a'])
    expect(stored).not.toContain('secret')
  })
})

describe('with rights for one server', () => {
  test.override('agentOptions', {
    version: '1.1.56',
    user: { permissions: ['server.list'], serverPermissions: { mine: ['server.view'] } },
  })

  test('the others stand in the sidebar without a way in', async ({ app, agent }) => {
    agent.addServer({ id: 'mine' })
    agent.addServer({ id: 'theirs' })
    await app.openAgent()
    const servers = new Part(app.page.locator('[data-tour=servers-overview]')) // the dashboard names them too
    await servers.rowWith('theirs').sees('No access')
    await servers.press(/mine/)
    await expect.poll(() => app.page.url()).toContain('/server/mine')
    expect(await app.page.getByRole('link', { name: 'Deploy Server' }).count()).toBe(0)
  })
})

describe('with rights for single servers alone', () => {
  test.override('agentOptions', {
    version: '1.1.56',
    user: {
      permissions: [],
      serverPermissions: { mine: ['server.view', 'server.start'], ours: ['server.view'], gone: ['*'] },
    },
  })

  test('an operator has a way to them, and starts the one that is theirs', async ({ app, agent }) => {
    const mine = agent.addServer({ id: 'mine' })
    for (const id of ['ours', 'theirs']) agent.addServer({ id })
    await app.openAgent()
    const servers = app.page.locator('[data-tour=servers-overview]')
    await expect.poll(() => servers.innerText()).toBe('mine\nours')

    // Nothing is theirs on the host's own page.
    await expect.poll(() => app.page.url()).toContain(`/agents/${AGENT}/dashboard`)
    const card = (name: string) => app.page.getByRole('article', { name })
    await card('ours').waitFor()
    expect(await card('ours').getByRole('button').count()).toBe(0)
    expect(await app.page.getByRole('button', { name: /All$/ }).allInnerTexts()).toEqual(['Start All'])
    await card('mine').getByRole('button', { name: 'Start' }).click()
    await expect.poll(() => mine.state).toBe('server.running')

    await app.open('/control-center')
    await expect.poll(() => app.page.getByRole('article').count()).toBe(2)
  })
})

test('a screen waits while its agent is away, and goes on when it is back', async ({ app, agent }) => {
  app.expectError(/WebSocket/)
  agent.addServer({ id: 'a' })
  await app.openServer('a')
  await app.page.getByRole('tab', { name: 'Overview' }).waitFor() // the server's screen is open
  await agent.goAway()
  await app.sees('Connection lost.')
  await app.press(AGENT) // the header's menus open above it
  await app.page.getByRole('button', { name: 'Change your password' }).click({ trial: true })
  await agent.comeBack()
  await app.missesText('Connection lost.')

  await agent.goAway()
  await app.sees('Connection lost.')
  await app.open('/control-center') // where others may be fine
  await app.missesText('Connection lost.')
})

test('a screen says what to do when waiting for its agent is no use', async ({ app, agent }) => {
  app.expectError(/WebSocket/)
  agent.addServer({ id: 'a' })
  await app.openServer('a')
  await app.page.getByRole('tab', { name: 'Overview' }).waitFor() // the server's screen is open
  agent.users.first.password = 'changed-elsewhere'
  agent.hangUp()
  const refused = app.page.getByText('The agent rejected this session. Verify username and password.')
  await expect.poll(() => refused.count()).toBe(2) // also in place of the sidebar's links
  await app.missesText('Connection lost.')
})

test('icons have labels where there is room, until the operator decides, at the next start too', async ({
  app,
}) => {
  const label = app.page.getByText('Control Center')
  await app.page.setViewportSize({ width: 1440, height: 900 })
  await app.openAgent()
  await label.waitFor()
  await app.page.setViewportSize({ width: 1024, height: 768 })
  await label.waitFor({ state: 'detached' })
  await app.press('Expand Sidebar')
  await label.waitFor()
  await app.press('Collapse Sidebar')
  await app.page.setViewportSize({ width: 1440, height: 900 })
  await app.page.reload()
  await app.press('Expand Sidebar')
  await label.waitFor()
})

describe('when outside services are in trouble', () => {
  test('the operator sees which, and where in the world', async ({ app, agent, outside }) => {
    agent.services.universe_status = () => ({
      universe_status: { 'steam:indexer': false, messages: ['Workshop downloads are slow'] },
    })
    await app.openAgent()
    await app.press('Some systems unstable')
    await app.sees('Workshop downloads are slow')
    await app.press('CDN')
    await app.sees('2 / 2 Operational')
    await app.page.getByRole('dialog').locator('canvas').waitFor()
    await app.missesText('Loading 3D globe and CDN data...')

    outside.replies['GET /v1/fluxcart/cdn/status'] = {
      body: { cdn_status: { countries: [], healthy: 1, total: 2, unhealthy: 1 } },
    }
    await app.press('Refresh')
    await app.sees('1 / 2 Operational')
  })

  test('without 3-D graphics the dialog says so', async ({ app }) => {
    app.expectError(/Error initializing globe|WebGL/)
    await app.openAgent()
    await app.page.evaluate(() => {
      const getContext = HTMLCanvasElement.prototype.getContext
      HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string) {
        return kind === '2d' ? getContext.call(this, kind) : null
      } as typeof getContext
    })
    await app.press('All systems operational')
    await app.press('CDN')
    await app.sees("The globe can't be drawn here")
    await app.sees('2 / 2 Operational')
  })
})

describe('with the console output of agents', () => {
  test.override('stored', { settings: { advanced: { enableStdout: true } } })

  test('an operator reads it and sends a request', async ({ app, agent }) => {
    await app.openAgent()
    await app.press('Open agent console')
    await agent.received('enable_stdout')
    agent.log('12:00\tWARN\tdisk\tOnly 2 GB left')
    await app.sees('Only 2 GB left')

    await app.fill('Request', '{"action": "list_plugins"')
    await app.page.keyboard.press('Enter')
    await app.fill('Request', '{"action": "list_plugins"}')
    await app.page.keyboard.press('Enter')
    await app.sees(/"action":"list_plugins".*"status":"ok"/)
    expect(agent.requestsFor('list_plugins')).toHaveLength(1)
    expect(await app.field('Request').inputValue()).toBe('')
  })

  test('what is marked in it is copied whole, also from lines that have gone out of view', async ({
    app,
    agent,
  }) => {
    const { keyboard, mouse } = app.page
    let last = 0
    const print = (count: number) => {
      for (const end = last + count; last < end;) agent.log(`line ${++last}`)
    }
    await app.openAgent()
    await app.press('Open agent console')
    await agent.received('enable_stdout')
    print(10_000) // all that it keeps
    await app.sees('line 10000')
    const start = (await app.page.getByText('line 9995').boundingBox())!
    await mouse.move(start.x, start.y + 8)
    await mouse.down()
    print(1) // moves the line away from under the pointer
    await app.sees('line 10001')
    await mouse.move(start.x, start.y - 20, { steps: 3 })
    await mouse.wheel(0, -1_600)
    // Not near the edge, where the list would scroll on under the held button.
    await app.page.getByText('line 9892').waitFor()
    const end = (await app.page.getByText('line 9892').boundingBox())!
    await mouse.move(end.x, end.y + 8, { steps: 3 })
    await mouse.up()

    print(100)
    const scrollToLast = () => mouse.wheel(0, 5_000).then(() => app.page.getByText('line 10100').isVisible())
    await expect.poll(scrollToLast).toBe(true) // the lines may come after the wheel has turned
    await keyboard.press('ControlOrMeta+C')
    await app.field('Request').focus()
    await keyboard.press('ControlOrMeta+V')
    const lines = Array.from({ length: 103 }, (_, at) => `line ${9892 + at}`)
    expect((await app.field('Request').inputValue()).trim()).toBe(lines.join(' '))
  })
})

describe('on the desktop', () => {
  test.override('mode', 'desktop')

  test('a developer tries an action of the agent', async ({ app, agent }) => {
    await app.openAgent()
    await app.page.getByText('Game Titles').or(app.page.getByTitle('System')).first().waitFor()
    await app.page.keyboard.press('F6')
    await app.press(/^list_plugins/)
    await app.press('Execute')
    await app.sees(/"status": "ok"/)
    expect(agent.requestsFor('list_plugins')).toHaveLength(1)
  })
})
