import type { Page } from 'playwright-core'
import { App } from './harness/app'
import { expect, test } from './harness/test'

test.override({ stored: { settings: { security: { pin: '271828' } } } })

const enterPin = async (page: Page) => {
  await page.getByLabel('Enter your 6-digit PIN: 1').focus()
  await page.keyboard.type('271828')
}

test('a file has a window of its own, which is locked with the manager', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'motd.txt': 'Welcome' } })
  await enterPin(app.page)
  await app.openServer(server.id, 'Files')
  const opening = app.page.context().waitForEvent('page')
  await app.page.getByRole('treeitem', { name: 'motd.txt' }).dblclick()
  const viewer = new App(await opening, async () => {})
  await viewer.page.getByRole('heading', { name: 'motd.txt' }).waitFor()
  await viewer.missesText('Application Locked')

  await viewer.page.locator('.monaco-editor').click()
  await viewer.page.keyboard.press('ControlOrMeta+A')
  await viewer.page.keyboard.type('Good evening')
  await viewer.press('Save')
  await viewer.sees('File updated')
  expect(server.files.text('motd.txt')).toBe('Good evening')

  await app.page.reload()
  await viewer.sees('Application Locked')
  await enterPin(viewer.page)
  await app.missesText('Application Locked')
  expect(viewer.unexpectedErrors()).toEqual([])
})
