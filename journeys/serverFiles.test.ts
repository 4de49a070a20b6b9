import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { describe } from 'vitest'
import type { SimulatedServer } from '../simulator/agent/server'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

const line = (app: App, name: string): Locator =>
  app.page.getByRole('treeitem', { name, exact: true }).filter({ visible: true })

async function chooseFor(app: App, name: string, action: string) {
  await line(app, name).click({ button: 'right' })
  await app.press(action)
}

test('an operator edits a file, and is asked before edits are lost', async ({ app, agent }) => {
  const files = { 'a.json': '{"b":1.50}', 'picture.png': Buffer.of(0x89, 0x50, 0x4e, 0x47), 'c.txt': 'c' }
  const server = agent.addServer({ files })
  await app.openServer(server.id, 'Files')
  await line(app, 'a.json').click()
  await app.press('Format')
  await line(app, 'c.txt').click()
  await app.within('Unsaved Changes').press('Cancel')
  await app.page.locator('.monaco-editor').first().click()
  await app.open('/settings') // as when the manager leads away by itself
  await app.sees('Unsaved Changes')
  await app.page.keyboard.press('Space') // meant for the text
  await app.within('Unsaved Changes').press('Cancel')
  await chooseFor(app, 'a.json', 'Rename')
  await app.page.keyboard.type('b.json')
  await app.page.keyboard.press('Enter')
  await app.page.getByRole('heading', { name: 'b.json' }).waitFor() // with its edits
  await app.press('Save')
  await app.sees('File updated')
  expect(server.files.text('b.json')).toBe('{\n  "b": 1.50\n}')
  expect(server.files.has('a.json')).toBe(false)

  await line(app, 'picture.png').click()
  await app.page.getByRole('heading', { name: 'picture.png' }).waitFor()
  await app.page.locator('.monaco-editor').waitFor()
  expect(await app.page.getByRole('button', { name: 'Save' }).count()).toBe(0)
})

test('a file that comes only at the second try is shown whole', async ({ app, agent }) => {
  agent.refuse('read_file', 'expired', '', { times: 1 })
  const name = `${'W'.repeat(140)}.txt`
  const server = agent.addServer({ files: { [name]: 'Welcome' } })
  await app.openServer(server.id, 'Files')
  await line(app, name).click()
  await app.sees('This file cannot be displayed')
  await app.sees('Welcome')
  const download = app.page.getByRole('button', { name: 'Download', exact: true })
  expect(await download.evaluate(button => button.getBoundingClientRect().right < innerWidth)).toBe(true)
})

test('files are made, copied, renamed, moved and deleted, and nothing is replaced unasked', async ({
  app,
  agent,
}) => {
  const script = '--first line\n\necho done\n\n'
  const server = agent.addServer({ files: { 'scripts/run.sh': script, 'run.sh': 'old', 'logs/a.log': '' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'scripts').click()
  await chooseFor(app, 'logs', 'Create new file')
  await app.page.getByRole('textbox', { name: 'Enter file name:' }).fill('a.log')
  await app.press('OK')
  await app.sees('"a.log" already exists. Replace it?')
  await app.press('No')

  await line(app, 'run.sh').first().click({ button: 'right' })
  await app.press('Copy')
  expect(await app.page.getByRole('textbox', { name: 'Enter copy file name:' }).inputValue()).toBe(
    'run - Copy.sh',
  )
  await app.press('OK')
  await app.sees('File copied as "run - Copy.sh"')
  expect(server.files.text('scripts/run - Copy.sh')).toBe(script)

  await line(app, 'logs').click()
  await chooseFor(app, 'a.log', 'Copy') // it is empty
  await app.press('OK')
  await app.sees('File copied as "a - Copy.log"')

  await line(app, 'run - Copy.sh').click()
  await chooseFor(app, 'run - Copy.sh', 'Rename')
  await app.page.keyboard.type('start.sh')
  await app.page.keyboard.press('Enter')
  await app.sees('File renamed')
  await app.page.getByRole('heading', { name: 'start.sh' }).waitFor()

  await line(app, 'start.sh').dragTo(line(app, 'logs'))
  await app.sees('Moved')
  expect(server.files.text('logs/start.sh')).toBe(script)
  await chooseFor(app, 'logs', 'Rename')
  await app.page.keyboard.type('old')
  await app.page.keyboard.press('Enter')
  await line(app, 'old').waitFor()
  await line(app, 'start.sh').waitFor() // the folder is still open
  await app.page.locator('[role=tree]:focus').waitFor()
  await app.page.keyboard.press('ArrowLeft') // closes it: the keys go on where the name was
  await line(app, 'start.sh').waitFor({ state: 'detached' })

  await chooseFor(app, 'scripts', 'Delete')
  const yes = (await app.page.getByRole('button', { name: 'Yes' }).boundingBox())!
  await app.press('No')
  await chooseFor(app, 'scripts', 'Delete')
  await app.page.mouse.move(yes.x + 5, yes.y + 5)
  await app.secondClick() // nobody has read the question that came up under the pointer
  await app.press('Yes')
  await app.sees('File deleted')
  expect(server.files.files()).toEqual(expect.arrayContaining(['run.sh', 'old/a.log', 'old/start.sh']))
  expect(server.files.has('scripts')).toBe(false)
})

test('a file keeps its name until its save has ended', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'a.json': '{"b":1}' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'a.json').click()
  await app.press('Format')
  const reads = agent.requestsFor('read_file').length
  const reading = agent.hold('read_file', { onlyAnswer: true }) // it looks first what others have written
  await app.press('Save')
  await agent.received('read_file', reads + 1)
  await chooseFor(app, 'a.json', 'Rename')
  await app.page.keyboard.type('b.json')
  await app.page.keyboard.press('Enter')
  await app.sees('Upload already in progress')
  reading.release()
  await app.sees('File updated')
  expect(agent.requestsFor('move_file')).toEqual([])
})

test('a file that is saved while it gets another name is saved under that one', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'a.json': '{"b":1}' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'a.json').click()
  await app.press('Format')
  const moving = agent.hold('move_file', { onlyAnswer: true })
  await chooseFor(app, 'a.json', 'Rename')
  await app.page.keyboard.type('b.json')
  await app.page.keyboard.press('Enter')
  await agent.received('move_file')
  await app.press('Save')
  await chooseFor(app, 'a.json', 'Delete')
  await app.press('Yes')
  await app.sees('Upload already in progress')
  await app.press('Overview') // by now, a save that doesn't wait has written
  await app.press('Proceed Anyway')
  moving.release()
  await app.sees('File updated')
  expect(server.files.text('b.json')).toBe('{\n  "b": 1\n}')
  expect(server.files.has('a.json')).toBe(false)
})

test('a question that comes late takes no answer to the one that is open', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'a.log': 'a', 'b.log': 'b', 'c.log': 'c' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'c.log').waitFor()
  const listing = agent.hold('server_filetree')
  await chooseFor(app, 'a.log', 'Rename')
  await app.page.keyboard.type('b.log')
  await app.page.keyboard.press('Enter')
  await chooseFor(app, 'c.log', 'Delete')
  await app.sees('Delete c.log?')
  listing.release()
  await new Promise(setImmediate)
  agent.push({ action: 'agent_health', system: { cpu: 77 } }) // comes after the list
  await app.sees('77.00%')
  await app.press('Yes')
  await app.secondClick()
  await app.sees('"b.log" already exists. Replace it?')
  expect(server.files.has('c.log')).toBe(false)
  expect(server.files.text('b.log')).toBe('b')
})

test('cells of a spreadsheet are pasted as text, though it copies a picture too', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'motd.txt': 'Cell: ', 'logs/a.log': '' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'motd.txt').click()
  const text = app.page.locator('.monaco-editor .view-lines')
  await text.click()
  await app.page.evaluate(async () => {
    const canvas = new OffscreenCanvas(1, 1)
    canvas.getContext('2d')
    const cells = { 'text/plain': 'A1', 'image/png': await canvas.convertToBlob() }
    await navigator.clipboard.write([new ClipboardItem(cells)])
  })
  await app.page.keyboard.press('Control+V')
  await app.sees('Cell: A1')
  await line(app, 'logs').dragTo(text) // is no text either
  await app.press('Save')
  await app.sees('File updated')
  expect(server.files.text('motd.txt')).toBe('Cell: A1')

  await text.click()
  await app.page.evaluate(() => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['b'], 'b.txt'))
    const init = { clipboardData, bubbles: true, cancelable: true }
    document.activeElement!.dispatchEvent(new ClipboardEvent('paste', init))
  })
  await app.sees('1 files uploaded successfully to root folder')
  expect(await text.innerText()).toMatch(/A1$/)

  await line(app, 'motd.txt').click()
  await app.page.keyboard.press('Control+V')
  await expect.poll(() => server.files.files()).toEqual(['motd.txt', 'logs/a.log', 'b.txt', 'image.png'])
})

test('an archive that is ready after its tab was left shows in the one that is open then', async ({
  app,
  agent,
}) => {
  const server = agent.addServer({ files: { 'logs/a.log': 'a' } })
  await app.openServer(server.id, 'Files')
  const packing = agent.hold('file_zip')
  await chooseFor(app, 'logs', 'Create ZIP Archive')
  await agent.received('file_zip')
  await app.press('Overview')
  await app.openServer(server.id, 'Files')
  await line(app, 'logs').waitFor()
  packing.release()
  await line(app, 'logs.zip').waitFor()
})

test('what is told about a file goes with its line', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'logs/a.log': 'Log start' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'logs').click()
  await app.sees(/^Admin password is empty/) // the last line to come, which moves the tree
  await line(app, 'a.log').getByText('a.log').hover()
  await app.sees('Size:')
  await app.page.keyboard.press('ArrowLeft')
  await app.missesText('Size:')
})

test('a lifecycle hook begins with a script that works', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'lifecycle_hooks/readme.txt': '' } })
  await app.openServer(server.id, 'Files')
  await chooseFor(app, 'lifecycle_hooks', 'Create lifecycle hook')
  await app.choose(/^Hook Type/, 'started')
  await app.choose(/^Script Type/, 'sh')
  await app.press('Create')
  await app.sees('Lifecycle hook created: lifecycle.started.sh')
  expect(server.files.text('lifecycle_hooks/lifecycle.started.sh')).toMatch(/^#!\/bin\/bash\n/)
})

test('a folder that could not be read says so, and is read again', async ({ app, agent }) => {
  agent.refuse('server_filetree', 'busy', '', { when: ({ root }) => root === 'logs', times: 1 })
  const server = agent.addServer({ files: { 'logs/a.log': '' } })
  await app.openServer(server.id, 'Files')
  await line(app, 'logs').click()
  await app.sees("Couldn't be read")
  await app.press('Try again')
  await line(app, 'a.log').waitFor()
})

describe('a file in another program', () => {
  async function openOutside(app: App, server: SimulatedServer, name: string) {
    await app.openServer(server.id, 'Files')
    await chooseFor(app, name, 'Open Externally')
    await app.sees(`Opened ${name} externally. Changes will sync automatically.`)
    return app.opened.at(-1)!
  }

  test('comes back with each save, and what somebody else wrote is replaced only when the operator says so', async ({
    app,
    agent,
  }) => {
    const server = agent.addServer({ files: { 'motd.txt': 'Welcome' } })
    const path = await openOutside(app, server, 'motd.txt')
    expect(await readFile(path, 'utf8')).toBe('Welcome')
    await line(app, 'motd.txt').click()
    await app.sees('Welcome')
    await writeFile(path, 'Good evening')
    await app.sees('Synced motd.txt')
    await app.sees('Good evening')
    expect(server.files.text('motd.txt')).toBe('Good evening')

    server.files.write('motd.txt', Buffer.from('Closed'))
    await writeFile(path, 'Good')
    await app.sees(/has changed on the server/)
    await app.press('No')
    await writeFile(path, 'Good night')
    await app.sees(/has changed on the server/)
    expect(server.files.text('motd.txt')).toBe('Closed')
    await app.press('Yes')
    await expect.poll(() => server.files.text('motd.txt')).toBe('Good night')

    agent.refuse('file_upload', 'busy', '', { times: 1 })
    await writeFile(path, 'Good morning')
    await app.sees('Sync failed')
    await writeFile(path, 'Good day') // saved in the last moment
    await app.press('Overview')
    await app.sees('Changes in other programs no longer sync')
    await expect.poll(() => server.files.text('motd.txt')).toBe('Good day')
    await expect.poll(() => existsSync(path)).toBe(false)
  })

  test('opens only as long as somebody hears of its changes', async ({ app, agent }) => {
    const server = agent.addServer({ files: { 'cfg/motd.txt': 'Welcome', 'logs/today.log': 'Started' } })
    await app.openServer(server.id, 'Files')
    await line(app, 'cfg').waitFor()
    const listing = agent.hold('server_filetree', { when: ({ expand }) => expand === true })
    await chooseFor(app, 'cfg', 'Open Externally')
    await app.press('Overview')
    listing.release()
    await app.sees('The tab was left before cfg was open.')

    agent.transfers.isEndless = true
    await app.press('Files')
    await chooseFor(app, 'logs', 'Open Externally')
    await agent.visited('POST /download')
    await app.press('Overview')
    await app.sees('The tab was left before logs was open.')
    expect(app.opened).toEqual([])
  })

  test('stays on this computer as long as the server does not have it', async ({ app, agent }) => {
    const server = agent.addServer({ files: { 'motd.txt': 'Welcome' } })
    const path = await openOutside(app, server, 'motd.txt')

    agent.refuse('file_upload', 'busy')
    // A file that is still being written is not yet brought to the server.
    const writing = setInterval(() => void writeFile(path, 'Good night'), 100)
    try {
      await expect.poll(() => app.asksOnClosing()).toBe(true)
    } finally {
      clearInterval(writing)
    }
    await app.sees('Sync failed')

    const question = app.page.waitForEvent('dialog')
    const reload = app.page.reload()
    await (await question).accept()
    await reload
    await app.sees('Some edits never reached their servers')
    await app.sees(path)
    expect(await readFile(path, 'utf8')).toBe('Good night')
  })
})

describe.each([
  ['an operator', undefined],
  ['a helper, whom the agent tells nothing about its host,', { serverPermissions: { dayz: ['*'] } }],
])('on a Windows host %s', (_, user) => {
  test.override({ agentOptions: { os: 'windows', user } })

  test('drops a folder of the desktop with all that it holds, and opens what lies in folders', async ({
    app,
    agent,
    onTestFinished,
  }) => {
    const desktop = await mkdtemp(join(tmpdir(), 'velmora-drop-'))
    onTestFinished(() => rm(desktop, { recursive: true }))
    await mkdir(join(desktop, 'A', 'empty'), { recursive: true })
    await mkdir(join(desktop, 'A', 'b'))
    await writeFile(join(desktop, 'A', 'b', 'c.txt'), 'c')

    const server = agent.addServer({ id: 'dayz', files: { 'mods\\old\\a.txt': 'Welcome' } })
    await app.openServer(server.id, 'Files')
    const box = (await line(app, 'mods').boundingBox())!
    const uploading = agent.hold('file_upload')
    const session = await app.page.context().newCDPSession(app.page)
    const data = { items: [], files: [join(desktop, 'A')], dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await session.send('Input.dispatchDragEvent', { type, x: box.x + 40, y: box.y + 12, data })

    await chooseFor(app, 'mods', 'Rename')
    await app.page.keyboard.type('addons')
    await app.page.keyboard.press('Enter')
    await app.sees('Upload already in progress') // the rest would bring the folder back
    await chooseFor(app, 'mods', 'Delete')
    await app.press('Yes')
    uploading.release()
    await app.sees('1 files and 1 folders uploaded successfully to mods')
    expect(server.files.text('mods/A/b/c.txt')).toBe('c')
    expect(server.files.isFolder('mods/A/empty')).toBe(true)
    expect(server.files.files('mods')).toHaveLength(2) // no marker is left

    const signIns = agent.requestsFor('whoami').length
    agent.hangUp()
    await agent.received('whoami', signIns + 1)
    for (const name of ['mods', 'old']) await line(app, name).click()
    const opening = app.page.context().waitForEvent('page')
    await line(app, 'a.txt').dblclick()
    for (const page of [app.page, await opening]) await page.getByText('Welcome').waitFor()
  })
})

test('a large file is read only when the operator says so', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'all.log': 'Log start' } })
  const filetree = { 'all.log': { file_size: 21 * 1024 ** 2 } }
  agent.answer('server_filetree', { parameters: { filetree } }, { when: ({ expand }) => expand === true })
  await app.openServer(server.id, 'Files')
  await line(app, 'all.log').click()
  await app.sees('This file is large: 21 MB')
  expect(agent.requestsFor('read_file')).toEqual([])
  await app.press('Show it anyway')
  await app.page.locator('.monaco-editor').waitFor()
})
