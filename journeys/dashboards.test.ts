import type { Locator } from 'playwright-core'
import { describe } from 'vitest'
import { startAgent, type SimulatedAgent } from '../simulator/agent/agent'
import type { SimulatedServer } from '../simulator/agent/server'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const warned = (seconds: number) => ({ game: { notifications: { shutdown: { timer: seconds } } } })
const openDashboard = async (app: App) => {
  await app.openAgent()
  await app.open(`/agents/${AGENT}/dashboard`)
}

test('an operator starts a server from its card, restarts it slowly, and kills it in the end', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer({ name: 'Chernarus', record: warned(30) })
  const other = agent.addServer()
  await openDashboard(app)
  const card = app.within('Chernarus')
  await card.press('Start')
  await app.sees('Server server-1 started successfully')
  await card.sees(/running/i)

  const stop = agent.hold('server_stop')
  await expect
    .poll(() => pressAgain(card.root.getByRole('button', { name: 'Restart' }), agent, 'server_stop'))
    .toBe(1)
  await card.sees(/Restart: [12]\d/)
  await app.press('Start All')
  await app.sees('Start All: 1 started, 0 failed') // a restart that is under way is no failure
  await expect
    .poll(() => pressAgain(card.root.getByRole('button', { name: 'Kill' }), agent, 'server_kill'))
    .toBe(1)
  await app.sees('Server server-1 killed successfully')
  await card.sees('Stopped')
  await app.press('Start All')
  await app.sees('Start All: 1 started, 1 failed') // the restart that was killed starts nothing
  stop.release()
  await expect.poll(() => card.root.getByRole('button', { name: 'Start', exact: true }).count()).toBe(1)
  expect(dayz.state).toBe('server.stopped')
  // Whoever kills a server wants it down.
  const started = agent.requestsFor('server_start').map(({ server }) => server)
  expect(started).toEqual([dayz.id, other.id, other.id])
})

/** A press on a button or card that has just taken another's place doesn't count, so an operator presses again. */
async function pressAgain(button: Locator, agent: SimulatedAgent, action: string) {
  if (agent.requestsFor(action).length === 0) await button.click()
  return agent.requestsFor(action).length
}

test('all servers are stopped side by side, and the operator learns of the one that refuses', async ({
  app,
  agent,
}) => {
  for (const state of ['server.running', 'server.running', 'server.running', 'server.stopped'] as const) {
    agent.addServer({ state, record: warned(2) })
  }
  await openDashboard(app)
  const single = agent.hold('server_stop', { times: 1 })
  await app.within('server-1').press('Stop') // has a message of its own
  await agent.received('server_stop')
  await app.press('Stop All')
  await agent.received('server_stop', 4)
  await app.open('/control-center') // it goes on
  await app.sees('Stop All: 2 stopped, 1 failed')
  single.release()
  await app.sees('Server server-1 stopped successfully')
  expect(agent.servers.map(({ state }) => state)).toEqual(Array(4).fill('server.stopped'))
})

test('whoever comes back from a server finds the control center where it was scrolled to', async ({
  app,
  agent,
}) => {
  for (let count = 0; count < 80; count++) agent.addServer({})
  await app.open('/control-center')
  const scrolledTo = () =>
    app.page.evaluate(() => document.querySelector('main ul')?.parentElement?.scrollTop ?? 0)
  // Waits until it is drawn: nothing scrolls before.
  await app.page.getByRole('article', { name: 'server-2', exact: true }).hover()
  await app.page.mouse.wheel(0, 1_500)
  await expect.poll(scrolledTo).toBe(1_500)
  await app.openServer('server-40')
  await app.sees('Server Events')
  await app.page.goBack()
  await expect.poll(scrolledTo).toBe(1_500)
})

test('a server that a scheduled task takes during its restart is started after it, and holds up no other', async ({
  app,
  agent,
}) => {
  const one = agent.addServer({ state: 'server.running' })
  const two = agent.addServer({ state: 'server.running' })
  await openDashboard(app)
  const start = agent.hold('server_start', { times: 1 })
  await app.press('Restart All')
  const { server } = await agent.received('server_start')
  const [taken, other] = server === one.id ? [one, two] : [two, one]
  taken.record.internal_state = { busy: true, action: 'server_backup' }
  start.release()
  await expect.poll(() => other.state).toBe('server.running')
  await agent.received('server_start', 2)
  expect(taken.state).toBe('server.stopped')
  taken.record.internal_state = { busy: false }
  await app.sees('Restart All: 2 restarted, 0 failed')
  await expect.poll(() => taken.state).toBe('server.running')
})

test('a server that is killed while it waits for its turn in a restart of all stays down', async ({
  app,
  agent,
}) => {
  const servers = [1, 2].map(() => agent.addServer({ state: 'server.running' }))
  await openDashboard(app)
  const start = agent.hold('server_start')
  await app.press('Restart All')
  const { server } = await agent.received('server_start')
  const waiting = servers.find(({ id }) => id !== server)!
  await expect.poll(() => waiting.state).toBe('server.stopped')
  await app.openServer(waiting.id, 'Settings')
  await app.press('Dangerzone')
  await app.press('Force-Kill Server / Reset state')
  await app.page.getByRole('button', { name: 'Start', exact: true }).waitFor()
  start.release()
  await app.sees('Restart All: 1 restarted, 1 failed')
  expect(agent.requestsFor('server_start')).toEqual([{ server }])
  expect(waiting.state).toBe('server.stopped')
})

test('closing the window asks first while a server still waits for its start', async ({ app, agent }) => {
  agent.addServer({ name: 'One', state: 'server.running' })
  agent.addServer({ name: 'Two' })
  await openDashboard(app)
  const stop = agent.hold('server_stop')
  await app.within('One').press('Restart')
  await agent.received('server_stop')
  expect(await app.asksOnClosing()).toBe(true)
  stop.release()
  await app.sees('Server server-1 restarted successfully')
  expect(await app.asksOnClosing()).toBe(false)

  const start = agent.hold('server_start')
  await app.press('Start All')
  await agent.received('server_start', 2)
  expect(await app.asksOnClosing()).toBe(true)
  start.release()
  await app.sees(/^Start All: /)
  expect(await app.asksOnClosing()).toBe(false)
})

describe('when the sidebar follows the dashboard', () => {
  test.override('stored', {
    settings: { serverManagement: { enableCustomOrdering: true, syncWithDashboard: true } },
  })

  test('both hear at once where a server was put', async ({ app, agent }) => {
    for (const name of ['One', 'Two', 'Three']) agent.addServer({ name })
    await openDashboard(app)
    const sidebar = app.page.locator('[data-tour=servers-overview]')
    const cards = app.page.locator('article h3')
    await expect.poll(() => cards.allTextContents()).toEqual(['One', 'Two', 'Three'])
    await app.within('Three').root.getByRole('button', { name: 'Start' }).press('Alt+ArrowLeft')
    await expect.poll(() => cards.allTextContents()).toEqual(['One', 'Three', 'Two'])
    await expect.poll(() => sidebar.innerText()).toBe('One\nThree\nTwo')

    await sidebar.getByRole('button').first().press('Alt+ArrowDown')
    await expect.poll(() => cards.allTextContents()).toEqual(['Three', 'One', 'Two'])
  })
})

test('order and size stay when the list of servers fails', async ({ app, agent }) => {
  for (const name of ['One', 'Two', 'Three']) agent.addServer({ name, state: 'server.running' })
  await openDashboard(app)
  const cardNames = () => app.page.locator('article h3').allTextContents()
  await expect.poll(cardNames).toEqual(['One', 'Two', 'Three'])

  await app.page
    .getByRole('article', { name: 'Three' })
    .dragTo(app.page.getByRole('article', { name: 'One' }))
  await expect.poll(cardNames).toEqual(['Three', 'One', 'Two'])
  const handle = app.page.locator('li', { hasText: 'Three' }).getByTitle('Drag to resize')
  const place = (await handle.boundingBox())!
  await app.page.mouse.move(place.x + 5, place.y + 5)
  await app.page.mouse.down()
  await app.page.mouse.move(place.x + 800, place.y + 5, { steps: 4 })
  await app.page.mouse.up()
  await app.within('Three').sees('No metrics data available') // the chart of the largest size

  agent.refuse('servers', 'busy')
  await app.open('/home')
  await openDashboard(app)
  await app.sees('[busy]')
  agent.stopTricks()
  await app.press('Try again')
  await expect.poll(cardNames).toEqual(['Three', 'One', 'Two'])
  await app.within('Three').sees('No metrics data available')
})

describe('with a second agent of an older version', () => {
  let older: SimulatedAgent
  test.override('stored', async ({ agent }, { onCleanup }) => {
    older = await startAgent({ version: '1.1.55' })
    onCleanup(() => older.stop())
    const saved = (name: string, { url, credentials }: SimulatedAgent) => ({ name, url, ...credentials })
    return {
      agents: [
        { ...saved(AGENT, agent), autoConnect: true },
        { ...saved('older', older), autoConnect: true },
      ],
    }
  })

  test('the control center restarts each server as its agent can, and keeps those of one that is away', async ({
    app,
    agent,
  }) => {
    agent.addServer({ name: 'Chernarus', state: 'server.running' })
    older.addServer({ name: 'Enoch', state: 'server.running' })
    await app.openAgent()
    await app.open('/control-center')
    const restart = (name: string) => app.within(name).root.getByRole('button', { name: 'Restart' })
    await expect.poll(() => pressAgain(restart('Chernarus'), agent, 'server_restart')).toBe(1)
    await expect.poll(() => pressAgain(restart('Enoch'), older, 'server_stop')).toBe(1)
    await app.sees('Server server-1 on older restarted')
    await app.sees('Server server-1 on game-host restarted')
    const acts = ({ requests }: SimulatedAgent) =>
      requests.map(({ action }) => action).filter(action => /^server_(start|stop|restart)$/.test(action))
    expect([acts(agent), acts(older)]).toEqual([['server_restart'], ['server_stop', 'server_start']])

    await older.goAway()
    await app.within('Enoch').sees('Disconnected')
    await app.within('Enoch').missesText('running')
    await app.within('Chernarus').sees('running')
  })

  test('the control center names hosts that are off, and why their servers are missing', async ({
    app,
    agent,
  }) => {
    app.expectError(/WebSocket/)
    agent.addServer({ name: 'Chernarus' })
    await app.openAgent()
    await older.goAway()
    await app.open('/control-center')
    await app.within('Chernarus').sees('Stopped')
    const isOff = 'The agent is not reachable over the network.'
    await app.sees(isOff)

    await agent.goAway()
    await app.page.reload()
    await app.sees('No agents connected')
    await app.sees(`${AGENT}, older · ${isOff}`)
  })
})

test('the control center follows the agent list until a card is moved, and a name leads to its server', async ({
  app,
  agent,
}) => {
  agent.addServer({ name: 'One' })
  agent.addServer({ name: 'Two', state: 'server.crashed' })
  await app.openAgent()
  await app.open('/control-center')
  await app.within('Two').sees('crashed')
  const storedOrder = () => app.page.evaluate(() => localStorage.getItem('control-center-server-order'))
  expect(await storedOrder()).toBe(null)
  await app.within('Two').root.getByRole('link', { name: 'Two' }).press('Alt+ArrowLeft')
  await expect.poll(storedOrder).toMatch(/server-2.*server-1/)
  await app.within('Two').root.getByRole('link', { name: 'Two' }).click()
  await expect.poll(() => app.page.url()).toMatch(/server-2$/)
})

test('pushed figures stand over polled ones, and a sample never names the server', async ({ app, agent }) => {
  const dayz = agent.addServer({ name: 'Chernarus', state: 'server.running' })
  await app.openAgent()
  await app.open('/control-center')
  const card = app.within('Chernarus')
  await card.sees('31.4%')
  const isPushed = () => {
    push(dayz, 77.7, 12) // heard by nobody until the agent knows who listens
    return card.root.getByText('77.7%').isVisible()
  }
  await expect.poll(isPushed).toBe(true)
  await card.sees('12 / 60')
  await agent.received('server', agent.requestsFor('server').length + 1)
  await card.sees('77.7%')
  await card.sees('Chernarus')
})

/** What the record doesn't hold yet when it is asked for. */
function push({ agent, id }: SimulatedServer, cpu_usage: number, players: number) {
  agent.publish(id, 'server.metrics', { id: 4711, cpu_usage, a2s: { players } })
}
