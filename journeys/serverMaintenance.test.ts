import { describe } from 'vitest'
import { expect, test } from './harness/test'

describe.each(['linux', 'windows'] as const)('on %s', os => {
  test.override('agentOptions', { os })

  test('a server gets another id, and its screen follows', async ({ app, agent }) => {
    const [dayz] = [
      agent.addServer({ id: 'dayz-old', name: 'Chernarus' }),
      agent.addServer({ id: 'other-1' }),
    ]
    await app.openServer(dayz.id, 'Maintenance')
    const panel = app.within('Migrate server id')
    const type = (id: string) => panel.root.getByPlaceholder('New server id').fill(id)
    await type('abc')
    await panel.sees('Use 4-24 letters, numbers, hyphens, or underscores.')
    await type('Other-1')
    if (os === 'windows') await panel.sees('Server id "Other-1" is already in use on this agent.')
    else await panel.missesText(/already in use/)

    // Somebody else takes the id while the question is open.
    await type('dayz-new')
    await panel.press('Migrate id')
    await app.sees('Change the id of "dayz-old" to "dayz-new"?')
    const rival = agent.addServer({ id: 'dayz-new' })
    await app.press('Yes')
    await app.sees('Server id "dayz-new" is already in use on this agent.')
    expect(agent.requestsFor('server_migrate_id')).toEqual([])

    agent.servers = agent.servers.filter(server => server !== rival)
    const paths = app.within('Ignored paths')
    await paths.root.getByPlaceholder(/storage_1/).fill('saves')
    await paths.press('Add')
    await type('dayz-new-2')
    await panel.press('Migrate id')
    await app.sees('You have unsaved changes. Do you want to leave without saving?')
    await app.press('Proceed Anyway')
    await app.sees('Change the id of "dayz-old" to "dayz-new-2"?')
    await app.press('Yes')
    await app.sees('"dayz-old" is now "dayz-new-2"')
    await expect.poll(() => app.page.url()).toContain('/server/dayz-new-2')
    await app.sees('Chernarus')
    await app.page.goBack()
    await expect.poll(() => app.page.url()).not.toContain('/server/')
  })
})

test('the way to a new id is found although its answer was lost', async ({ app, agent }) => {
  const dayz = agent.addServer({ id: 'dayz-old' })
  agent.delay('server_migrate_id', 600_000)
  await app.openServer(dayz.id, 'Maintenance')
  const panel = app.within('Migrate server id')
  await panel.root.getByPlaceholder('New server id').fill('dayz-new')
  await panel.press('Migrate id')
  await app.press('Yes')
  await expect.poll(() => dayz.id).toBe('dayz-new')
  await agent.received('server', agent.requestsFor('server').length + 1) // the view asks for the old id
  await app.within('Migrate server id').sees('This may take several minutes to complete')
  agent.hangUp()
  await app.sees('"dayz-old" is now "dayz-new"')
  await expect.poll(() => app.page.url()).toContain('/server/dayz-new')
})

test('an operator hears that a copy is wiped as its original is', async ({ app, agent }) => {
  const storage_wipe = { enabled: true, cron: true, schedule: '0 0 4 * * 1' }
  agent.addServer({ id: 'dayz-1', record: { features: { storage_wipe } } })
  await app.openServer('dayz-1', 'Maintenance')
  const panel = app.within('Copy server')
  for (const id of ['dayz-2', 'dayz-3']) {
    await panel.root.getByPlaceholder('New server id').fill(id)
    await panel.press('Copy server')
    await app.press('Yes')
    await app.sees(`"${id}" has an active wipe schedule: 0 0 4 * * 1`)
    agent.loseAnswer('server_copy')
  }
})

test('stored logs are cleared folder by folder, and a refusal is counted', async ({ app, agent }) => {
  const dayz = agent.addServer({
    files: { 'log_storage/a/1.log': 'x', 'log_storage/b/1.log': 'x', 'log_storage/note.txt': 'x' },
  })
  await app.openServer(dayz.id, 'Maintenance')
  agent.refuse('delete_file', 'file-locked')
  await app.press('Clear Log Storage')
  await app.press('Yes')
  await app.sees('Cleared 0 log folder(s), 2 failed')
  await app.press('Clear Log Storage')
  agent.answer('server_filetree', { status: 'error', error: 'no-disk' })
  await app.press('Yes')
  await app.sees(`Log clearing failed for "${dayz.id}": [no-disk]`)
})

test('stored logs are cleared to the end although the connection breaks meanwhile', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer({ files: { 'log_storage/a/1.log': 'x', 'log_storage/b/1.log': 'x' } })
  await app.openServer(dayz.id, 'Maintenance')
  agent.loseAnswer('delete_file')
  await app.press('Clear Log Storage')
  await app.press('Yes')
  await app.sees('Successfully cleared 2 log folder(s)')
})

test('work whose answer is lost goes on, and nothing else begins meanwhile', async ({ app, agent }) => {
  const dayz = agent.addServer()
  await app.openServer(dayz.id, 'Maintenance')
  agent.hold('server_rebuild')
  await app.press('Rebuild Server')
  await app.press('Yes')
  await agent.received('server_rebuild')
  await app.within('Server Rebuild').sees('This may take several minutes to complete')
  await app.page.goBack()
  await app.openServer(dayz.id, 'Maintenance')
  await app.within('Server Rebuild').sees('This may take several minutes to complete')
  dayz.record.internal_state = { ...dayz.record.internal_state, busy: true }
  agent.hangUp()
  const notice = app.page.getByRole('alert').filter({ hasText: 'may still be working' })
  await notice.getByText('Server Rebuild', { exact: true }).waitFor()
  await expect.poll(() => app.page.getByRole('button', { name: 'Restore Server' }).isDisabled()).toBe(true)
  dayz.record.internal_state.busy = false
  await expect.poll(() => app.page.getByRole('button', { name: 'Restore Server' }).isEnabled()).toBe(true)
  expect(await app.page.getByText('Server rebuild failed').count()).toBe(0)
})

test('no work begins on a server that is being started', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.stopped' })
  await app.openServer(dayz.id, 'Maintenance')
  await app.press('Rebuild Server')
  dayz.setState('server.start') // by a colleague, while the question is open
  await app.press('Yes')
  await app.sees(`Server rebuild failed for "${dayz.id}": The server is in use.`)
  expect(agent.requestsFor('server_rebuild')).toEqual([])

  dayz.setState('server.stopped')
  const rebuild = app.page.getByRole('button', { name: 'Rebuild Server' })
  await expect.poll(() => rebuild.isEnabled()).toBe(true)
  agent.hold('server_start')
  await app.press('Start')
  await expect.poll(() => rebuild.isDisabled()).toBe(true)
})

test('an answer ends the work also while the record still shows the agent at it', async ({ app, agent }) => {
  const dayz = agent.addServer()
  agent.pace.workMs = 8_000
  await app.openServer(dayz.id, 'Maintenance')
  await app.press('Rebuild Server')
  await app.press('Yes')
  await app.sees('Server rebuild completed successfully')
})

test('paths that the agent leaves alone stay in view until its record has them', async ({ app, agent }) => {
  const dayz = agent.addServer({ files: { 'mpmissions/a.xml': 'x' } })
  await app.openServer(dayz.id, 'Maintenance')
  const panel = app.within('Ignored paths')
  await panel.root.getByPlaceholder(/storage_1/).fill(' saves ')
  await panel.press('Add')
  await panel.root.getByPlaceholder(/storage_1/).fill('mpmi') // until the operator rather looks for it
  await panel.press('Browse')
  const selector = app.within('Select directory')
  await selector.root.getByRole('treeitem', { name: 'mpmissions' }).click()
  await selector.press('Select directory')
  await app.page.evaluate(() => navigator.clipboard.writeText('\r\nlogs \r\nmpmissions\r\n'))
  await panel.root.locator('input').nth(1).press('End')
  await app.page.keyboard.press('Control+V') // what is there already comes no second time
  await panel.root.locator('input').first().fill('')
  await panel.root.getByPlaceholder(/storage_1/).fill('profiles')
  await panel.press('Save paths') // the list grows and shrinks with this press
  await app.sees('Ignored paths saved')
  expect(dayz.record.environment?.ignored_paths).toEqual(['mpmissions', 'logs', 'profiles'])

  await panel.root.getByPlaceholder(/storage_1/).fill('backups')
  await panel.press('Add')
  dayz.record.environment!.ignored_paths = ['mpmissions', 'theirs'] // by somebody else, meanwhile
  agent.answer('server_update', {}) // its record is behind
  await panel.press('Save paths')
  await agent.received('server_update', 2)
  await agent.received('server', agent.requestsFor('server').length + 2)
  const fields = panel.root.getByRole('textbox')
  const paths = await fields.evaluateAll(found => found.map(field => (field as HTMLInputElement).value))
  expect(paths.filter(Boolean)).toEqual(['mpmissions', 'theirs', 'backups'])
})
