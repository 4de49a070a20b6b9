import { describe, onTestFinished } from 'vitest'
import { startAgent, type SimulatedAgent } from '../simulator/agent/agent'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

/** Whichever screen starts an operation, it belongs to the whole page. */
const operate = (
  app: App,
  operation: 'runServerStart' | 'runServerStop' | 'runServerRestart',
  serverId: string,
  seconds = 0,
) =>
  callStore(app, 'actions', operation, {
    agent: AGENT,
    serverId,
    serverName: 'Chernarus, public',
    shutdownSeconds: seconds,
  })

const warned = (seconds: number) => ({ game: { notifications: { shutdown: { timer: seconds } } } })

test('an operator leaves for another screen and still sees a server count down and stop', async ({
  app,
  agent,
}) => {
  for (let other = 0; other < 60; other++) agent.addServer()
  const server = agent.addServer({ state: 'server.running', record: warned(15) })
  await app.openAgent()
  void operate(app, 'runServerStop', server.id, 15)
  await app.sees('Chernarus, public')
  await app.open('/control-center')
  await app.missesText('Chernarus, public') // its card shows it, although out of sight
  await app.open('/home')
  await app.sees(/^\ds$/)
  await app.sees('Stopping')
  await app.sees('Server stopped')
  await app.missesText('Chernarus, public')
  expect(server.state).toBe('server.stopped')
})

describe('with an agent that restarts servers itself', () => {
  test.override('agentOptions', { version: '1.1.56' })

  test('the operator follows a restart until the server runs', async ({ app, agent }) => {
    const server = agent.addServer({ state: 'server.running', record: warned(2) })
    await app.openAgent()
    const request = agent.hold('server_restart')
    const restart = operate(app, 'runServerRestart', server.id, 2)
    await app.sees('Restarting')
    request.release()
    await app.missesText('Restarting')
    await restart
    expect(server.state).toBe('server.running')
    expect(agent.requestsFor('server_restart')).toEqual([{ server: server.id }])
    expect(agent.requestsFor('server_stop')).toEqual([])
  })

  test('a restart that was lost with the connection is called failed', async ({ app, agent }) => {
    const server = agent.addServer({ name: 'Chernarus', state: 'server.running' })
    await app.openServer(server.id)
    agent.ignore('server_restart')
    await app.press('Restart')
    await agent.received('server_restart')
    agent.hangUp()
    const outcome = app.page.getByText('Failed to restart server: Connection lost')
    await outcome.waitFor({ timeout: 45_000 })
    await app.sees('Chernarus · game-host')
  })
})

describe('with an older agent', () => {
  test.override('agentOptions', { version: '1.1.55' })

  test('the manager stops the server and starts it again', async ({ app, agent }) => {
    const server = agent.addServer({ state: 'server.running' })
    await app.openAgent()
    void operate(app, 'runServerRestart', server.id)
    await app.sees('Server stopped')
    await app.sees('Server start progressing')
    await expect.poll(() => server.state).toBe('server.running')
    expect(agent.requestsFor('server_restart')).toEqual([])
  })

  test('the agent is removed in the middle of a restart only if the operator says so', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ state: 'server.running' })
    await app.openServer(server.id)
    const stopping = agent.hold('server_stop')
    await app.press('Restart')
    await agent.received('server_stop')
    await app.open('/')
    const remove = async () => {
      await app.rowWith(AGENT).press('Menu')
      await app.press('Remove')
    }
    await remove()
    await app.within('Work in progress').press('Cancel')
    stopping.release()
    await expect.poll(() => server.state).toBe('server.running')
    await app.sees('Server start progressing')
    await remove()
    await app.sees(`Agent "${AGENT}" removed`)
  })

  test('work goes on at another address of its agent only if the operator says so', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ state: 'server.running' })
    const moved = await startAgent({ version: '1.1.55' })
    onTestFinished(() => moved.stop())
    const copy = moved.addServer({ id: server.id, state: 'server.stopped' })
    await app.openServer(server.id)
    agent.hold('server_stop')
    await app.press('Restart')
    await agent.received('server_stop')
    await app.open(`/agents/${AGENT}/update`)
    await app.fill(/^Port/, String(moved.port))
    await app.fill(/^Password/, moved.credentials.password)
    await app.press('Complete')
    await app.within('Work in progress').press('Cancel')
    await app.press('Complete')
    expect([agent.sessions.size, moved.sessions.size]).toEqual([1, 0])
    await app.within('Work in progress').press('Proceed Anyway')
    await app.sees(`"${AGENT}" updated successfully`)
    await expect.poll(() => copy.state).toBe('server.running')
  })

  test('a restart that waits for a scheduled task is over when the server is killed', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ state: 'server.running' })
    await app.openServer(server.id)
    const start = agent.hold('server_start', { times: 1 })
    await app.press('Restart')
    await agent.received('server_start')
    server.record.internal_state = { busy: true, action: 'server_backup' }
    start.release()
    await app.page.getByRole('tab', { name: 'Settings' }).click()
    await app.press('Dangerzone')
    await app.press('Force-Kill Server / Reset state')
    await app.page.getByRole('button', { name: 'Start', exact: true }).waitFor()
    expect(agent.requestsFor('server_start')).toHaveLength(1)
    await expect.poll(() => agent.requestsFor('server_force_kill')).toHaveLength(2)

    await app.press('Force-Kill Server / Reset state')
    await agent.received('server_force_kill', 3)
    await operate(app, 'runServerStart', server.id)
    await app.page.getByRole('button', { name: /^Force-Kill/ }).click({ trial: true }) // the kill is over
    expect(agent.requestsFor('server_force_kill')).toHaveLength(3)
    expect(server.state).toBe('server.running')
  })
})

describe('in a plain browser with two agents', () => {
  test.override({ mode: 'browser', agentOptions: { version: '1.1.55' } })
  test.override('stored', async ({ agent }, { onCleanup }) => {
    const other = await startAgent({})
    other.addServer({ id: '1', name: 'Livonia' })
    onCleanup(() => other.stop())
    const saved = (name: string, { url, credentials }: SimulatedAgent) => ({ name, url, ...credentials })
    return { agents: [saved(AGENT, agent), saved(`${AGENT}-eu`, other)] }
  })

  test('whoever opens the other one leaves no server down, and no connection behind', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ id: 'eu-1', state: 'server.running', record: warned(10) })
    await app.openServer(server.id)
    await app.press('Restart')
    await agent.received('server_stop')
    await app.open(`/agent/${AGENT}-eu/server/1`)
    await app.page.getByRole('heading', { name: 'Livonia' }).waitFor()
    expect(server.state).toBe('server.running')
    const start = agent.hold('server_start')
    agent.hangUp()
    await expect.poll(() => server.state, { timeout: 20_000 }).toBe('server.stopped')
    start.release()
    await expect.poll(() => server.state, { timeout: 20_000 }).toBe('server.running')
    await expect.poll(() => agent.sessions.size).toBe(0)
  })
})
