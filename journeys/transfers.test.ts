import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe } from 'vitest'
import { makeBackup } from '../simulator/agent/backups'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

describe('in a plain browser', () => {
  test.override({ mode: 'browser' })

  test('the browser saves what an agent sends through the gateway', async ({ app, agent }) => {
    const world = 'chernarus\r\n'.repeat(20_000)
    const server = agent.addServer({ files: { 'world.txt': world } })
    server.record.process!.backups!.enabled = true
    server.backups.push(makeBackup(server, new Date()))
    agent.transfers.form = 'multipart'

    await app.openServer(server.id, 'Backups')
    const downloads: string[] = []
    app.page.on('download', async download => downloads.push(await readFile(await download.path(), 'utf8')))
    await app.rowWith(String(server.backups[0]!.id)).press('Download')
    await app.sees(/Downloaded \d backup files/)
    await expect.poll(() => downloads).toEqual([world])
  })
})

/** Where the browser saves files without asking for their place. */
async function openFolder(app: App, onTestFinished: (tidy: () => Promise<void>) => void) {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-saved-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const session = await app.page.context().browser()!.newBrowserCDPSession()
  await session.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: folder })
  return folder
}

test('a small file is saved while a large one still comes', async ({ app, agent, onTestFinished }) => {
  const folder = await openFolder(app, onTestFinished)
  const server = agent.addServer({ files: { 'large.log': 'Begin', 'small.txt': 'mine' } })
  await app.openServer(server.id, 'Files')
  await app.page.getByRole('treeitem', { name: 'large.log' }).click()
  const large = agent.hold('file_download', { times: 1 })
  await app.press('Download')
  await expect.poll(() => readdir(folder)).toEqual(['large.log.crdownload'])
  await app.page.getByRole('treeitem', { name: 'small.txt' }).click()
  await app.press('Download')
  await app.sees('File downloaded successfully')
  expect(await readFile(join(folder, 'small.txt'), 'utf8')).toBe('mine')
  large.release()
  await expect.poll(() => readdir(folder)).toEqual(['large.log', 'small.txt'])
})

test('a download that breaks off leaves the older file as it was', async ({ app, agent, onTestFinished }) => {
  const folder = await openFolder(app, onTestFinished)
  const path = join(folder, 'world.txt')
  await writeFile(path, 'older')

  const world = 'chernarus'.repeat(20_000)
  const server = agent.addServer({ files: { 'world.txt': world } })
  await app.openServer(server.id, 'Files')
  await app.page.getByRole('treeitem', { name: 'world.txt' }).click()
  agent.transfers.breaksOff = true
  await app.press('Download')
  await app.sees(/Failed to download/)
  expect(await readFile(path, 'utf8')).toBe('older')
  expect(await readdir(folder)).toEqual(['world.txt'])

  agent.transfers.breaksOff = false
  const asking = agent.hold('file_download')
  await app.press('Download')
  await agent.received('file_download', 2)
  expect(await app.asksOnClosing()).toBe(false) // the browser does so by itself
  asking.release()
  await app.sees('File downloaded successfully')
  expect(await readFile(path, 'utf8')).toBe(world)
})
