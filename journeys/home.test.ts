import { readFile } from 'node:fs/promises'
import { expect, test } from './harness/test'

test('the home page counts agents and servers, leads to them, and exports the settings', async ({
  app,
  agent,
}) => {
  agent.addServer({ state: 'server.running' })
  agent.addServer({ state: 'server.stopped' })
  await app.open('/home')
  await app.sees('2 servers 1 running')
  const figures = await app.page.locator('dl dd').allTextContents()
  expect(figures).toEqual(['1', '1', '2', '1'])

  const saving = app.page.waitForEvent('download')
  await app.press('Export Settings')
  const exported = JSON.parse(await readFile(await (await saving).path(), 'utf8'))
  expect(exported.settings.appearance.language).toBe('en')

  await app.press('Open game-host')
  await expect.poll(() => app.page.url()).toMatch(/#\/agent\/game-host$/)

  const servers = { total: 2n ** 60n, running: 1 }
  agent.answer('agent_statistics', { parameters: { statistics: { servers } } })
  await app.open('/home')
  await app.sees('1152921504606846976 total')
  await app.sees('Total Servers')
})
