import { chromium } from 'playwright-core'
import { expect, vi } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { createUserData } from '../simulator/userData'
import { App } from './harness/app'
import { test } from './harness/host'
import { AGENT } from './harness/startState'

test('the restart for an update asks once for what any window would lose', async ({
  start,
  onTestFinished,
}) => {
  const agent = await startAgent()
  const server = agent.addServer({ files: { 'motd.txt': 'Welcome' } })
  const userData = await createUserData([{ name: AGENT, url: agent.url, ...agent.credentials }])
  const manager = await start({ userDataDir: userData.path, allowDebugging: true })
  onTestFinished(async () => {
    await manager.stop()
    await agent.stop()
    await userData.remove()
  })
  const install = vi.fn()
  manager.shell.handle('install_update', install)

  const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
  const [page] = browser.contexts()[0]!.pages()
  const app = new App(page!, () => agent.received('request_agent_health'))
  await app.openServer(server.id, 'Files')
  const opening = page!.context().waitForEvent('page')
  await page!.getByRole('treeitem', { name: 'motd.txt' }).dblclick()
  const viewer = new App(await opening, async () => {})
  await viewer.page.locator('.monaco-editor').click({ timeout: 30_000 }) // a whole window starts
  await viewer.page.keyboard.type('Not saved yet')

  const version = '99.0.0'
  for (const event of ['available', 'downloaded'])
    manager.mainWindow()!.send('update_event', { event, update: { version } })
  const isBusy = viewer.page.evaluate(() => {
    const end = Date.now() + 2_000
    while (Date.now() < end);
  })
  await app.press('Restart to Update')
  await app.sees('Unsaved changes will be lost in the restart.')
  await isBusy
  await app.press('Cancel')
  await app.missesText('Unsaved changes will be lost in the restart.')
  expect(install).not.toHaveBeenCalled()

  await viewer.press('Save')
  await viewer.sees('File updated')
  await app.press('Restart to Update')
  await expect.poll(() => install.mock.calls.length).toBe(1)
})
