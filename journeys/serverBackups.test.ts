import { describe } from 'vitest'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'
import { makeBackup } from '../simulator/agent/backups'
import type { SimulatedServer } from '../simulator/agent/server'

const HOUR_MS = 3_600_000
const NEWEST = Date.UTC(2026, 2, 3)

function fill(server: SimulatedServer, count: number) {
  server.record.process!.backups!.enabled = true
  for (let hour = 0; hour < count; hour++)
    server.backups.push(makeBackup(server, new Date(NEWEST - hour * HOUR_MS)))
}

test('an operator turns the pages of 120 backups, and of what one holds', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'a.txt': 'a' } })
  fill(server, 120)
  const { info } = server.backups[0]!
  info.backup_entries = Array.from({ length: 250 }, (_, at) => ({
    ...info.backup_entries[0]!,
    original_filepath: `world/${at}.dat`,
    backup_filepath: `${at}.gz`,
  }))
  const id = (hour: number) => String(NEWEST - hour * HOUR_MS)
  await app.openServer(server.id, 'Backups')
  await app.sees('Showing 50 on page 1 of 3 (120 total)')
  await app.press(/Next/)
  await app.sees('Showing 50 on page 2 of 3 (120 total)')
  await app.sees(id(50))
  await app.missesText(id(49))
  await app.press('First page (newest)')
  await app.rowWith(id(0)).press('Toggle details')
  await app.page.getByRole('button', { name: /Next/ }).first().click()
  await app.sees('Showing 101 to 200 of 250 entries')
  await app.sees('world/100.dat')
  await app.missesText('world/99.dat')
  await app.press('Last page (oldest)')
  await app.sees('Showing 20 on page 3 of 3 (120 total)')
  await app.sees(id(119))

  agent.answer('query_backups', { parameters: { backups: [] } }, { times: 1 }) // some agents count nothing there
  server.record.process!.backups!.target = 'nas'
  await app.sees(/^nas: Backups have been enabled, but none were made yet/)
  server.record.process!.backups!.target = 'local'
  await app.sees('Showing 50 on page 1 of 3 (120 total)')
})

test('backups are made, restored and deleted, and a refusal gives its reason', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'a.txt': 'a' }, state: 'server.stopped' })
  fill(server, 3)
  await app.openServer(server.id, 'Backups')
  agent.refuse('create_backup', 'disk-full', 'No space left', { times: 1 })
  await app.press('Create manual backup')
  await app.sees('Failed to create backup: [disk-full] No space left')

  server.files.write('a.txt', 'changed')
  const restore = app.rowWith(String(NEWEST)).root.getByRole('button', { name: 'Restore' })
  const pressRestore = async () => {
    await restore.click({ trial: true }) // a key doesn't wait until the button is free again
    await restore.press('Enter')
  }
  await pressRestore()
  await app.missesText('Restoring') // nobody has said yes
  await app.page.getByRole('alertdialog').press('Escape')
  // Whoever works by keyboard goes on where the question came up.
  await expect.poll(() => restore.evaluate(button => button === document.activeElement)).toBe(true)
  await app.page.keyboard.press('Enter')
  await app.press('Yes')
  await app.sees('Backup restored')
  expect(server.files.text('a.txt')).toBe('a')

  await pressRestore()
  server.setState('server.start') // by a colleague, while the question is open
  await app.press('Yes')
  await app.sees('The server is in use.')
  expect(agent.requestsFor('restore_backup')).toHaveLength(1)

  agent.refuse('delete_backup', 'locked', '', { times: 1 })
  for (const hour of [0, 1]) await app.rowWith(String(NEWEST - hour * HOUR_MS)).press('Select backup')
  await app.press('Delete selected')
  await app.press('Yes')
  await app.sees('Deleted 1 of 2. 1 failed.')
  await app.sees('1 selected')
  expect(server.backups.map(({ id }) => id)).toEqual([NEWEST, NEWEST - 2 * HOUR_MS])

  agent.loseAnswer('delete_backup')
  await app.press('Delete selected')
  await app.press('Yes')
  await app.missesText('1 selected') // nobody could delete it once more
})

test('a restore that the operator leaves is still shown, and nothing else begins on its server', async ({
  app,
  agent,
}) => {
  const server = agent.addServer({ name: 'Rust 1', files: { 'a.txt': 'a' }, state: 'server.stopped' })
  fill(server, 2)
  await app.openServer(server.id, 'Backups')
  const isLocked = (name: string) => () => app.page.getByRole('button', { name }).first().isDisabled()
  const restore = agent.hold('restore_backup', { times: 1 })
  await app.rowWith(String(NEWEST)).press('Restore')
  await app.press('Yes')
  await agent.received('restore_backup')

  await app.press('Maintenance')
  await expect.poll(isLocked('Rebuild Server')).toBe(true)
  await expect.poll(isLocked('Restoring')).toBe(true)
  await app.open(`/agents/${AGENT}/dashboard`)
  await expect.poll(isLocked('Restoring')).toBe(true)
  await app.press('Start All')
  await app.sees('Start All: 0 started, 1 failed')
  expect(agent.requestsFor('server_start')).toEqual([])

  await app.openServer(server.id, 'Backups')
  const row = app.rowWith(String(NEWEST)).root
  await expect.poll(() => row.getByRole('button', { name: 'Restore' }).getAttribute('aria-busy')).toBe('true')
  await expect.poll(isLocked('Restore')).toBe(true)
  const reads = agent.requestsFor('query_backups').length
  restore.release()
  await app.sees('Backup restored')
  await agent.received('query_backups', reads + 1)
  await app.sees(/^Rust 1 · /)
  await expect.poll(isLocked('Start')).toBe(false)

  // The agent goes on with one whose answer is lost.
  agent.hold('restore_backup')
  await app.rowWith(String(NEWEST)).press('Restore')
  await app.press('Yes')
  await agent.received('restore_backup', 2)
  server.record.internal_state = { busy: true }
  const looks = agent.requestsFor('server').length
  agent.hangUp()
  await agent.received('server', looks + 2)
  await expect.poll(isLocked('Restoring')).toBe(true)
  server.record.internal_state = { busy: false }
  const notice = app.page.getByRole('alert').filter({ hasText: 'It may have done it all the same.' })
  await notice.getByText('Restore', { exact: true }).waitFor() // by then nobody remembers what "it" was
  await expect.poll(isLocked('Restore')).toBe(false)
  agent.hold('server_start')
  await app.press('Start')
  await expect.poll(isLocked('Restore')).toBe(true)
})

test('no maintenance replaces the files of which a backup is still being made', async ({ app, agent }) => {
  const server = agent.addServer({ state: 'server.stopped' })
  fill(server, 1)
  await app.openServer(server.id, 'Backups')
  const backup = agent.hold('create_backup')
  await app.press('Create manual backup')
  await agent.received('create_backup')
  await app.press('Maintenance')
  const rebuild = app.page.getByRole('button', { name: 'Rebuild Server' })
  await expect.poll(() => rebuild.isDisabled()).toBe(true)
  backup.release()
  await expect.poll(() => rebuild.isEnabled()).toBe(true)
})

test('where the list of backups is refused, one can still be made', async ({ app, agent }) => {
  const server = agent.addServer({})
  server.record.process!.backups!.enabled = false
  await app.openServer(server.id, 'Backups')
  await app.sees('Backups not enabled')
  await app.press('Create manual backup')
  await app.sees('Backup created')
})

describe('in a plain browser', () => {
  test.override({ mode: 'browser' })

  test('the files of a backup are saved until one fails', async ({ app, agent }) => {
    const server = agent.addServer({ files: { 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c' } })
    fill(server, 1)
    const offered = ['a', 'b'].map(text => agent.transfers.offer(() => Buffer.from(text)))
    agent.answer('backup_download', { parameters: { tokens: [...offered, 'long gone'] } }, { times: 1 })
    await app.openServer(server.id, 'Backups')
    const saved: string[] = []
    app.page.on('download', download => saved.push(download.suggestedFilename()))
    await app.press('Download')
    await app.sees('Saved 2 of 3.')
    expect(saved).toEqual([`${NEWEST}/a.txt.gz`, `${NEWEST}/b.txt.gz`].map(path => path.split('/')[1]))
  })
})
