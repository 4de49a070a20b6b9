import type { Page } from 'playwright-core'
import { describe, onTestFinished } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

/** Types a text into the editor of a window, in place of what it shows. */
async function write(page: Page, text: string) {
  await page.locator('.monaco-editor').click()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type(text)
}

describe('a file that others write too', () => {
  test('is not overwritten unasked from a second window', async ({ app, agent }) => {
    const server = agent.addServer({ files: { 'motd.txt': 'Welcome', 'other.txt': 'Another file' } })
    await app.openServer(server.id, 'Files')
    const opening = app.page.context().waitForEvent('page')
    await app.page.getByRole('treeitem', { name: 'motd.txt' }).dblclick()
    const viewer = new App(await opening, async () => {})
    const texts = ({ page }: App) => page.locator('.monaco-editor .view-lines')
    await texts(app).getByText('Welcome').waitFor()
    await texts(viewer).getByText('Welcome').waitFor()

    await write(viewer.page, 'Second')
    await viewer.press('Save')
    await viewer.sees('File updated')
    await texts(app).getByText('Second').waitFor() // without edits it follows

    await write(app.page, 'First')
    await write(viewer.page, 'Third')
    await viewer.press('Save')
    await expect.poll(() => server.files.text('motd.txt')).toBe('Third')
    await app.press('Save')
    await app.sees('This file has changed on the server since it was opened. Overwrite it?')
    await app.page.keyboard.type(' on') // whoever types on answers nothing
    await app.press('No')
    await app.sees('motd.txt is not saved')
    await texts(app).getByText('First').waitFor()
    expect(server.files.text('motd.txt')).toBe('Third')
    await app.press('Save')
    await app.press('Yes')
    await app.sees('File updated')
    expect(server.files.text('motd.txt')).toBe('First')

    await texts(viewer).getByText('First').waitFor()
    await write(viewer.page, 'Fourth')
    const rename = async (name: string, next: string) => {
      await app.page.getByRole('treeitem', { name }).click({ button: 'right' })
      await app.press('Rename')
      await app.page.keyboard.type(next)
      await app.page.keyboard.press('Enter')
    }
    await rename('motd.txt', 'hello.txt')
    await viewer.page.getByRole('heading', { name: 'hello.txt' }).waitFor()
    await viewer.press('Save')
    await expect.poll(() => server.files.text('hello.txt')).toBe('Fourth')
    expect(server.files.has('motd.txt')).toBe(false)

    await texts(app).getByText('Fourth').waitFor()
    await rename('other.txt', 'hello.txt')
    await app.press('Yes')
    for (const window of [app, viewer]) await texts(window).getByText('Another file').waitFor()
    expect(viewer.unexpectedErrors()).toEqual([])
  })

  test('is compared with what the edits stand on, whatever was read or sent since', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ files: { 'cfg/motd.txt': 'Welcome' } })
    await app.openServer(server.id, 'Files')
    for (const name of ['cfg', 'motd.txt']) await app.page.getByRole('treeitem', { name }).click()
    await app.page.locator('.monaco-editor').getByText('Welcome').waitFor()

    const reading = agent.hold('read_file', { times: 1 })
    server.files.write('cfg/motd.txt', 'By another program')
    await app.press('Refresh file content')
    await agent.received('read_file', 2)
    await write(app.page, 'Mine')
    reading.release()
    await app.press('Save')
    await app.sees(/has changed on the server/)
    await app.press('Yes')
    await app.sees('File updated')
    expect(server.files.text('cfg/motd.txt')).toBe('Mine')

    agent.delay('write_file', 60_000, { times: 1 })
    await write(app.page, 'Sent')
    await app.press('Save')
    await expect.poll(() => server.files.text('cfg/motd.txt')).toBe('Sent')
    agent.hangUp()
    await app.sees(/may have done it all the same/)
    agent.refuse('write_file', 'busy', '', { times: 1 })
    await write(app.page, 'Refused')
    await app.press('Save')
    await app.sees(/busy/)
    await write(app.page, 'Sent again')
    await app.press('Save')
    await expect.poll(() => server.files.text('cfg/motd.txt')).toBe('Sent again')

    server.files.remove('cfg')
    await write(app.page, 'Once more')
    await app.press('Save')
    await expect.poll(() => server.files.text('cfg/motd.txt')).toBe('Once more')
  })
})

test('a long file has a minute to arrive, although the agent seems silent', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'server.log': 'Started' } })
  await app.page.clock.install()
  await app.page.reload()
  await app.openServer(server.id, 'Files')
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) await app.page.clock.runFor(1_000)
  }
  const answer = agent.hold('read_file')
  await app.page.getByRole('treeitem', { name: 'server.log' }).click()
  await agent.received('read_file')
  const signIns = agent.requestsFor('request_system_info').length

  const message = agent.fillSockets()
  answer.release()
  await pass(40)
  message.letPass()
  await app.page.locator('.monaco-editor').getByText('Started').waitFor()
  expect(agent.requestsFor('request_system_info')).toHaveLength(signIns)

  await app.press('Refresh file content')
  await agent.received('read_file', 2)
  agent.fillSockets()
  await pass(75)
  await agent.received('request_system_info', signIns + 1)
})

test('a file in a window of its own follows its agent to another address', async ({ app, agent }) => {
  const files = { 'motd.txt': 'Welcome' }
  const server = agent.addServer({ id: 'dayz', files })
  server.record.process!.affinity_mask = 2n ** 64n - 1n
  await app.openServer(server.id, 'Files')
  const opening = app.page.context().waitForEvent('page')
  await app.page.getByRole('treeitem', { name: 'motd.txt' }).dblclick()
  const viewer = new App(await opening, async () => {})
  await viewer.page.getByRole('heading', { name: 'motd.txt' }).waitFor()
  await write(viewer.page, 'Good evening')

  const moved = await startAgent()
  onTestFinished(() => moved.stop())
  const copy = moved.addServer({ id: 'dayz', files })
  await app.open(`/agents/${AGENT}/update`)
  await app.fill(/^Port/, String(moved.port))
  await app.fill(/^Password/, moved.credentials.password)
  await app.press('Complete')
  await app.sees(`"${AGENT}" updated successfully`)
  await moved.received('whoami', 2)
  await expect.poll(() => agent.sessions.size).toBe(0)
  await viewer.press('Save')
  await viewer.sees('File updated')
  expect([copy.files.text('motd.txt'), server.files.text('motd.txt')]).toEqual(['Good evening', 'Welcome'])

  await write(viewer.page, 'Good night')
  await app.rowWith(AGENT).press('Menu')
  await app.press('Remove')
  await expect.poll(() => moved.sessions.size).toBe(0)
  await viewer.sees(`Agent "${AGENT}" removed`)
  await viewer.page.locator('.monaco-editor').getByText('Good night').waitFor()
})

describe('a file in a window of its own', () => {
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

    await viewer.page.locator('.monaco-editor').click({ timeout: 30_000 }) // a whole window starts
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
})
