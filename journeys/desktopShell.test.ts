import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, vi } from 'vitest'
import type { Manager } from '../src/main/start'
import { test as base } from './harness/host'

const inPage = (manager: Manager, script: string) => manager.mainWindow()!.evaluate(script)

/** An agent's HTTP side: it knows nothing of other origins, and sees what the browser really sends. */
const test = base.extend('agent', async ({}, { onCleanup }) => {
  const requests: IncomingMessage[] = []
  const server = createServer(async (request, response) => {
    requests.push(request)
    if (request.url === '/moved') return void response.writeHead(302, { location: '/upload' }).end()
    let sizeBytes = 0
    for await (const part of request) sizeBytes += part.length
    response.writeHead(request.headers.authorization === 'right' ? 200 : 401, { 'x-agent': '1.2.3' })
    response.end(String(sizeBytes))
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onCleanup(() => {
    server.closeAllConnections()
    server.close()
  })
  return { requests, url: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
})

/** The files below the folder that hold the text, as browsers write it: in UTF-8 or in UTF-16. */
async function filesWith(text: string, folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const paths = entries.filter(entry => entry.isFile()).map(entry => join(entry.parentPath, entry.name))
  const contents = await Promise.all(paths.map(path => readFile(path)))
  return paths.filter(
    (_path, at) => contents[at]!.includes(text) || contents[at]!.includes(text, 0, 'utf16le'),
  )
}

test('the browser keeps no passwords, nor those of an earlier run', async ({ start, userDataDir }) => {
  const profile = join(userDataDir, 'browser', 'profile', 'Default')
  await mkdir(join(profile, 'Sessions'), { recursive: true })
  await writeFile(
    join(profile, 'Preferences'),
    '{"credentials_enable_service":true,"profile":{"name":"Mine"},"download":{"prompt_for_download":true}}',
  )
  for (const file of ['Login Data For Account', 'Account Web Data', 'Sessions/Tabs_1'])
    await writeFile(join(profile, file), 'the password of an agent')
  await start()

  expect(JSON.parse(await readFile(join(profile, 'Preferences'), 'utf8'))).toMatchObject({
    credentials_enable_service: false,
    profile: { name: 'Mine', password_manager_leak_detection: false },
    autofill: { profile_enabled: false },
    download: { prompt_for_download: true },
  })
  // The search fails when the running browser takes a file away meanwhile.
  const found = await vi.waitFor(() => filesWith('the password of an agent', userDataDir), 15_000)
  expect(found).toEqual([])
})

test('what a field has shown is nowhere in the files of the browser after the end', async ({
  start,
  userDataDir,
}) => {
  const manager = await start()
  await inPage(
    manager,
    `document.body.append(Object.assign(document.createElement('input'), { value: 'Geheim-4711' }))
     location.hash = '#/settings'`,
  )
  await manager.stop()
  expect(await filesWith('Geheim-4711', userDataDir)).toEqual([])
})

test('data of every size crosses between page and host unchanged', async ({ manager }) => {
  manager.shell.handle('echo', (_from, value) => value)
  manager.shell.handle('sizes', (_from, ...values: Buffer[]) => values.map(value => value.length))
  manager.shell.handle('fail', () => Promise.reject(new Error('No such thing')))

  const result = await inPage(
    manager,
    `const bytes = Uint8Array.from({ length: 3_000_000 }, (_, index) => index % 251)
     const text = 'größer '.repeat(200_000)
     const same = await hostIpc.invoke('echo', bytes)
     return {
       bytes: same instanceof Uint8Array && same.length === bytes.length && same.every((byte, i) => byte === bytes[i]),
       text: (await hostIpc.invoke('echo', { text })).text === text,
       plain: await hostIpc.invoke('echo', { list: [1, null, 'ü'], ['__proto__x']: true }),
       sizes: await hostIpc.invoke('sizes', new Uint8Array(0), new Uint8Array(5).subarray(2), new Blob(['ab'])),
       failure: await hostIpc.invoke('fail').catch(cause => cause.message),
     }`,
  )
  expect(result).toEqual({
    bytes: true,
    text: true,
    plain: { list: [1, null, 'ü'], __proto__x: true },
    sizes: [0, 3, 2],
    failure: 'No such thing',
  })
})

test('what an agent names like a reference to bytes stays what it is, and runs nothing', async ({
  manager,
}) => {
  manager.shell.handle('echo', (_from, value) => value)
  const forged = { bytes: { $blob: 'globalThis.wasRun = true', size: 1 }, number: { $bigint: 'x' } }
  const echo = `return [await hostIpc.invoke('echo', ${JSON.stringify(forged)}), !!globalThis.wasRun]`
  expect(await inPage(manager, echo)).toEqual([forged, false])
})

test('messages arrive in their order, long ones too', async ({ manager }) => {
  await inPage(
    manager,
    `globalThis.heard = []; hostIpc.on('news', (_event, text) => heard.push(text.length))`,
  )
  for (const length of [1, 1_000_000, 2, 400_000, 3]) manager.mainWindow()!.send('news', 'x'.repeat(length))
  await expect.poll(() => inPage(manager, 'return heard')).toEqual([1, 1_000_000, 2, 400_000, 3])
})

test('an answer for a page that has been reloaded does not reach the new one', async ({ manager }) => {
  const asked: ((answer: string) => void)[] = []
  manager.shell.handle('slow', () => new Promise<string>(answer => asked.push(answer)))
  const ask = () =>
    inPage(manager, `void hostIpc.invoke('slow').then(answer => (globalThis.answer = answer))`)

  await ask()
  const loaded = new Promise<void>(done => manager.mainWindow()!.on('loaded', done))
  await manager.mainWindow()!.reload()
  await loaded
  await ask()
  await expect.poll(() => asked.length).toBe(2)
  asked[0]!('for the old page')
  asked[1]!('for the new page')
  await expect.poll(() => inPage(manager, 'return globalThis.answer')).toBe('for the new page')
})

test('the page reads what agents reply, and agents see no questions about it', async ({ manager, agent }) => {
  const ask = (path: string, init: object) =>
    inPage(
      manager,
      `const reply = await fetch('${agent.url}${path}', ${JSON.stringify(init)})
       return [reply.status, await reply.text(), reply.headers.get('x-agent')]`,
    )
  expect(await ask('/', {})).toEqual([401, '0', '1.2.3'])
  expect(await ask('/', { method: 'PUT', body: 'four', headers: { authorization: 'right' } })).toEqual([
    ...[200, '4', '1.2.3'],
  ])
  expect(await ask('/moved', { headers: { authorization: 'right' } })).toEqual([200, '0', '1.2.3'])
  expect(agent.requests.map(request => request.method)).toEqual(['GET', 'PUT', 'GET', 'GET'])
})

test('a large upload goes by way of a file, which is gone afterwards', async ({
  start,
  agent,
  userDataDir,
}) => {
  const manager = await start()
  const name = await inPage(
    manager,
    `const { file, release } = await hostIpc.fileOnDisk(new Blob([new Uint8Array(20_000_000)]))
     globalThis.release = release
     const body = new FormData()
     body.append('file', file, 'backup.zip')
     const reply = await fetch('${agent.url}/upload', { method: 'POST', body })
     if (await reply.text() < 20_000_000) throw new Error('The upload is incomplete')
     return file.name`,
  )
  const path = join(userDataDir, 'browser', 'profile', 'transfer', String(name))
  expect(existsSync(path)).toBe(true)
  await inPage(manager, 'release()')
  await expect.poll(() => existsSync(path)).toBe(false)
})

test('links leave the manager only to the default browser and to Steam', async ({ start, agent }) => {
  const opened: string[] = []
  const manager = await start({ openOutside: async target => void opened.push(target) })
  const loadedAt = await inPage(manager, 'return performance.timeOrigin')
  await inPage(
    manager,
    `const follow = href => {
       const link = document.createElement('a')
       link.href = href
       document.body.append(link)
       link.click()
     }
     window.open('https://example.org/new')
     window.open('${agent.url}')
     follow('steam://run/221100')
     follow('https://example.org/link')
     follow('file:///etc/passwd')
     location.href = '${agent.url}/elsewhere'`,
  )
  await expect
    .poll(() => opened)
    .toEqual([...['https://example.org/new', 'steam://run/221100', 'https://example.org/link']])
  expect(await inPage(manager, 'return performance.timeOrigin')).toBe(loadedAt)
  expect(manager.shell.windows()).toHaveLength(1)
  expect(agent.requests).toEqual([])
})

test('a file viewer gets its file with every load and closes alone', async ({ start }) => {
  const manager = await start()
  const payload = { agent: 'a', server: 's', filePath: '/server.cfg', serverData: {}, connectionString: 'x' }
  await inPage(manager, `await hostIpc.invoke('open-file-viewer', ${JSON.stringify(payload)})`)
  const viewer = manager.shell.windows()[1]!
  const send = vi.spyOn(viewer, 'send')
  await viewer.reload()
  await expect.poll(() => send.mock.calls).toEqual([['file-viewer-init', payload]])

  await viewer.close()
  await expect.poll(() => manager.shell.windows()).toEqual([manager.mainWindow()])
})

test('settings keep what a change does not name, and the window its place', async ({
  start,
  userDataDir,
}) => {
  const path = join(userDataDir, 'app-settings.json')
  await writeFile(path, '{"setupCompleted":true,"windowBounds":{"width":1000,"height":700}}')
  let manager = await start()
  expect(manager.mainWindow()!.bounds()).toMatchObject({ width: 1000, height: 700, isMaximized: false })
  await inPage(manager, `await hostIpc.invoke('app-settings:set-key', 'operatingRegion', 'russia')`)

  await manager.mainWindow()!.setBounds({ x: 40, y: 30, width: 900, height: 650, isMaximized: true })
  await manager.mainWindow()!.close()
  await manager.ended
  const windowBounds = { x: 40, y: 30, width: 900, height: 650, isMaximized: true }
  expect(JSON.parse(await readFile(path, 'utf8'))).toEqual({
    setupCompleted: true,
    operatingRegion: 'russia',
    windowBounds,
  })
  manager = await start()
  await expect.poll(() => manager.mainWindow()!.bounds()).toEqual(windowBounds)
})

test('what managers side by side change in the page reaches each other and the next start', async ({
  start,
}) => {
  const readStorage = (manager: Manager) => inPage(manager, 'return { ...localStorage }')
  const first = await start()
  await inPage(first, `localStorage.setItem('order', 'a,b'); localStorage.setItem('colour', 'red')`)
  const second = await start()
  expect(await readStorage(second)).toMatchObject({ order: 'a,b', colour: 'red' })

  await inPage(second, `localStorage.setItem('colour', 'blue'); localStorage.removeItem('order')`)
  await expect.poll(() => readStorage(first)).not.toHaveProperty('order') // the later of both changes
  expect(await readStorage(first)).toMatchObject({ colour: 'blue' })
  await inPage(first, `localStorage.setItem('size', 'large')`)
  await Promise.all([first.stop(), second.stop()])

  const stored = await readStorage(await start())
  expect(stored).toMatchObject({ colour: 'blue', size: 'large' })
  expect(stored).not.toHaveProperty('order')
})

test('what the page stores is confirmed only once it is written', async ({ start, userDataDir }) => {
  const manager = await start()
  const store = (value: string) =>
    inPage(manager, `localStorage.setItem('a', '${value}'); await hostIpc.whenStored()`)
  await store('1')
  const path = join(userDataDir, 'page-storage.json')
  // Both at once, since the page stores more at any time. Nothing can be read or written in place of a folder.
  rmSync(path)
  mkdirSync(path)
  await expect(store('2')).rejects.toThrow('could not be written')
  await rm(path, { recursive: true })
  await inPage(manager, 'await hostIpc.whenStored()')
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({ a: '2' })
})

test('long numbers cross to the host and back digit for digit', async ({ start }) => {
  const manager = await start()
  manager.shell.handle('echo', (_from, value: unknown) => value)
  const sum = `const { id } = await hostIpc.invoke('echo', { id: 2n ** 63n }); return String(id + 1n)`
  expect(await inPage(manager, sum)).toBe('9223372036854775809')
})

/** A host in a process of its own, which can be killed. */
async function startHostProcess(userDataDir: string) {
  const script = `
    import { startManager } from './src/main/start.ts'
    const manager = await startManager(${JSON.stringify({ userDataDir, pageDir: 'build/page', headless: true, allowDebugging: true })})
    console.log('debugging at ' + manager.shell.debuggingAddress)
    await manager.ended
    process.exit(7)`
  const host = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', script])
  const exited = new Promise(done => host.on('exit', done))
  let output = ''
  host.stdout.on('data', data => (output += data))
  const address = await vi.waitFor(() => output.match(/debugging at (\S+)/)![1]!, 30_000)
  return { host, exited, address }
}

test('a killed host leaves no browser behind', async ({ userDataDir }) => {
  const { host, address } = await startHostProcess(userDataDir)
  const isBrowserThere = () =>
    fetch(`${address}/json/version`).then(
      reply => reply.ok,
      () => false,
    )
  expect(await isBrowserThere()).toBe(true)
  host.kill('SIGKILL')
  await expect.poll(isBrowserThere, { timeout: 10_000 }).toBe(false)
})

test('the host ends with its browser', async ({ userDataDir }) => {
  const { exited, address } = await startHostProcess(userDataDir)
  const tools = await chromium.connectOverCDP(address)
  const session = await tools.newBrowserCDPSession()
  session.send('Browser.crash').catch(() => {}) // nobody is left to answer
  expect(await exited).toBe(7)
})
