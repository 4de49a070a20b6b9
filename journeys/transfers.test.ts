import { readFile } from 'node:fs/promises'
import { makeBackup } from '../simulator/agent/backups'
import { expect, test } from './harness/test'

test.override('mode', 'browser')

test('without the host, the browser saves what an agent sends through the gateway', async ({
  app,
  agent,
}) => {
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
