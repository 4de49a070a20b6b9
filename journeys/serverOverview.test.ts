import { describe } from 'vitest'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

/** The text of a key figure, by its caption. */
const figure = (app: App, caption: string | RegExp) =>
  app.page.locator('.stat').filter({ hasText: caption }).locator(':first-child').first()

test('the figures of a running server move with what its agent pushes, and also without', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer({
    state: 'server.running',
    record: { process: { ip: '203.0.113.24', ports: { game: 2302, query: 2303, rcon: 2305 } } },
  })
  dayz.addHistory(90)
  await app.openServer(dayz.id)
  await app.sees('203.0.113.24')
  await expect.poll(() => figure(app, 'Since').innerText()).toBe('2 hour')
  const { server, up_to_timestamp } = await agent.received('server_metrics')
  expect(server).toBe(dayz.id)
  expect(Date.now() / 1_000 - Number(up_to_timestamp)).toBeLessThan(3_660)

  const poll = agent.hold('server') // so that only a push can bring what follows
  dayz.record.cpu_usage = 71.5
  dayz.publishMetrics()
  await expect.poll(() => figure(app, 'CPU').innerText()).toBe('71.50 %')
  agent.stopTricks()

  dayz.record.cpu_usage = 12.25
  poll.release()
  await expect.poll(() => figure(app, 'CPU').innerText()).toBe('12.25 %')

  dayz.kill()
  await app.missesText('Memory')
})

describe('an operator who may only look', () => {
  test.override('agentOptions', { version: '1.1.47', user: { permissions: ['server.view'] } })

  test('sees the figures, and why there is no history', async ({ app, agent }) => {
    const dayz = agent.addServer()
    agent.refuse('server_metrics', 'no-metrics')
    await app.openServer(dayz.id)
    await app.sees('An error occurred while retrieving historic server metrics')
    await app.sees('2302')
    await app.missesText('Avg. startup') // this agent doesn't measure it
  })
})

describe('a host that captures the consoles of its servers', () => {
  test.override('agentOptions', { os: 'windows' })

  test('shows them live, or from the log file if the operator prefers that', async ({ app, agent }) => {
    agent.titles.features.dayz_pc = { ServerStreamingType: 3 }
    const captured = {
      state: 'server.running',
      record: {
        process: { streaming: { enabled: true } },
        internal_state: { stravik_available: true, stravik_running: true },
      },
    } as const
    const [one, other] = [agent.addServer(captured), agent.addServer(captured)]
    await app.openServer(one.id)
    await app.page.getByTitle('Open in a window').waitFor()
    await app.press('Log file')
    await app.openServer(other.id)
    await app.page.getByRole('tab', { name: 'Log file', selected: true }).waitFor()
    expect(await app.page.getByTitle('Open in a window').count()).toBe(0)
    other.kill()
    await app.page.getByRole('tab', { name: 'Log file' }).waitFor({ state: 'detached' })
  })
})
