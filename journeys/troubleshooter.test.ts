import { expect, test } from './harness/test'

test.override({ stored: { settings: { advanced: { enableExperimentalFeatures: true } } } })

test('a minute of watching, then every way to the game is tested', async ({ app, agent, outside }) => {
  const server = agent.addServer({ title: 'dayz_pc', state: 'server.running' })
  server.record.process!.ip = '127.0.0.1'
  const path = `/api/v1/query/${agent.host.publicAddress}/${server.record.process!.ports!.query}`
  outside.replies[`GET ${path}`] = { body: { status: 1, error: 'Timeout has occurred' } }
  await app.openServer(server.id, 'Troubleshooter')

  await app.page.clock.install()
  await app.press('Start Diagnosis')
  const polls = () => agent.requests.filter(({ action }) => action === 'server').length
  const before = polls()
  await expect
    .poll(
      async () => {
        await app.page.clock.runFor(1_100)
        return app.page.getByText('Server is stable').isVisible()
      },
      { timeout: 60_000 },
    )
    .toBe(true)
  expect(polls() - before).toBeGreaterThanOrEqual(60)
  await expect
    .poll(
      async () => {
        await app.page.clock.runFor(500)
        return app.page.getByText('Server is not externally queryable!').isVisible()
      },
      { timeout: 30_000 },
    )
    .toBe(true)
  await app.sees('A2S interface correctly responding (fail: 0, success: 9)')
  await app.sees('Received command list (3 commands)')
  await app.sees('RCon fully functional')
})
