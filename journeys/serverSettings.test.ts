import { describe } from 'vitest'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

/** There are two such buttons: one stays in view. */
const save = ({ page }: App) => page.getByRole('button', { name: 'Save - Unsaved Changes' }).last().click()

test('a port is checked while it is typed, and again when it is saved at once', async ({ app, agent }) => {
  const dayz = agent.addServer({ record: { process: { ports: { game: 2302, query: 2303 } } } })
  agent.addServer({ record: { process: { ports: { game: 2402, query: 2403 } } } })
  await app.openServer(dayz.id, 'Settings')
  await app.fill('Query Port', '2402')
  await app.sees('Port is already occupied by another server')
  await app.fill('Query Port', '2500')
  await app.missesText('Port is already occupied by another server')

  await app.fill('Query Port', '2402')
  await save(app)
  await app.sees('Can not save configuration due to port errors')
  expect(agent.requestsFor('server_update')).toEqual([])
  await app.press('Ignore Warning')
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.process?.ports).toEqual({ game: 2302, query: 2402 })
  await app.press('Save') // nothing is unsaved any more
  await expect.poll(() => agent.requestsFor('server_update').length).toBe(2)

  agent.delay('servers', 1_500)
  const asked = agent.requestsFor('servers').length
  await app.fill('Game Port', '2403')
  await agent.received('servers', asked + 1)
  await save(app) // while the agent is still asked about the port
  await app.sees('Port is already occupied by another server')
  expect(agent.requestsFor('server_update').length).toBe(2)
})

test('a first press counts although it moves the page, and ports change places', async ({ app, agent }) => {
  const ports = { game: 2302, query: 2303 }
  const dayz = agent.addServer({ record: { process: { ports, launch_params: [] } } })
  await app.openServer(dayz.id, 'Settings')
  await app.page.getByPlaceholder('Add new launch parameter').fill('-adminlog')
  await app.field('Auto-Start Server').click()
  await app.fill('Game Port', '2303')
  await app.sees('Can not double allocate port')
  await app.fill('Query Port', '2302')
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.process).toMatchObject({
    launch_params: ['-adminlog'],
    launch_on_startup: true,
    ports: { game: 2303, query: 2302 },
  })
})

test('a warning leads to the setting that it speaks of, from any tab', async ({ app, agent }) => {
  const backups = { enabled: true, maximum_keep_time: 0, filelist: ['profiles'] }
  const dayz = agent.addServer({ record: { process: { backups } } })
  await app.openServer(dayz.id)
  const sought = app.field('Maximum Keep Time (days)')
  await app.press('Go to Settings')
  await expect.poll(() => sought.evaluate(field => field === document.activeElement)).toBe(true)
  await app.press('Server Operations') // folds it
  await expect.poll(() => sought.isVisible()).toBe(false)
  await app.press('Go to Settings')
  await expect.poll(() => sought.evaluate(field => field === document.activeElement)).toBe(true)
})

test('a save changes only what was edited here, and waits where the server runs', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running' })
  dayz.record.process!.priority_level = null // as it is deployed
  await app.openServer(dayz.id, 'Settings')
  expect(await app.field('Priority Level').inputValue()).toBe('0')
  await app.field('Auto-Start Server').click()
  agent.refuse('server_update', 'disk-full', undefined, { times: 1 })
  await save(app)
  await app.sees('[disk-full]')
  // Meanwhile somebody else has named the server and changed its address.
  dayz.record.environment!.metadata = '{"human_readable":"Chernarus"}'
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.environment?.metadata).toBe('{"human_readable":"Chernarus"}')
  expect(dayz.record.process?.launch_on_startup).toBe(true)
  dayz.record.process!.updateWhileUp = { ip: '10.0.0.2' } // by a colleague, or here, if the agent tells it late
  await app.sees('Unapplied change')

  await app.fill('Network Interface', '10.0.0.300')
  await app.sees('Invalid network interface configuration!')
  await app.fill('Network Interface', '10.0.0.3')
  await save(app)
  await expect.poll(() => dayz.record.process?.updateWhileUp).toEqual({ ip: '10.0.0.3' })
  await app.sees('Unapplied change')
  await app.press('Update Behaviour')
  await app.press('Shutdown for mod updates')
  await save(app)
  await expect.poll(() => dayz.record.environment?.shutdown_mod_update).toBe(true)
  const next = app.page.getByPlaceholder('Add new launch parameter')
  await next.fill('-half')
  dayz.setState('server.stopped')
  await app.missesText('Unapplied change')
  expect(await next.inputValue()).toBe('-half')
  expect(dayz.record.process).toMatchObject({
    ip: '10.0.0.3',
    launch_on_startup: true,
    priority_level: null,
  })
})

test("a colleague's list is overwritten only with a yes, and a record that comes late undoes nothing", async ({
  app,
  agent,
}) => {
  const process = { launch_params: ['-old'] }
  const dayz = agent.addServer({ record: { process } })
  await app.openServer(dayz.id, 'Settings')
  const next = app.page.getByPlaceholder('Add new launch parameter...')
  await next.fill('-mine')
  await next.press('Enter')
  dayz.record.process!.launch_params = ['-old', '-theirs']
  await save(app)
  const question = app.within(/^The list "Launch Params" has changed on the server/)
  await question.sees(/^-theirs$/m)
  await app.page.keyboard.press('Space') // still typing: that answers nothing
  await question.press('No')
  await app.sees('Nothing was saved')
  expect(agent.requestsFor('server_update')).toEqual([])

  const before = structuredClone(dayz.record)
  let isLate = true
  const shown = () => (isLate ? before : dayz.record) // for some seconds after a save
  agent.answer('server', () => ({ server: shown() }))
  agent.answer('servers', () => ({ servers: [shown()] }))
  await next.fill('-theirs')
  await next.press('Enter')
  await app.press('Notifications')
  await app.press('Shutdown Notification')
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.process?.launch_params).toEqual(['-old', '-mine', '-theirs'])
  const { game } = structuredClone(dayz.record)

  await app.press('Edit server display name')
  await app.fill('Display Name', 'Chernarus')
  await app.page.keyboard.press('Enter')
  await app.sees('Server display name updated')
  expect(dayz.record.process?.launch_params).toEqual(['-old', '-mine', '-theirs'])
  expect(dayz.record.game).toEqual(game)
  await app.openServer(dayz.id, 'Server Events')
  await app.openServer(dayz.id, 'Settings')
  await app.field('Auto-Start Server').click()
  await save(app)
  await expect.poll(() => dayz.record.process?.launch_on_startup).toBe(true)
  expect(dayz.record.process?.launch_params).toEqual(['-old', '-mine', '-theirs'])
  expect(dayz.record.environment?.metadata).toBe('{"human_readable":"Chernarus"}')

  await app.page.getByRole('button', { name: 'Save', exact: true }).click({ trial: true }) // the form is read again
  isLate = false
  await app.press('Edit server display name')
  await app.fill('Display Name', 'Livonia')
  await app.page.keyboard.press('Enter')
  await app.sees('Server is now displayed as "Livonia"') // the view has read the record
  dayz.record.process!.launch_params = ['-old', '-theirs'] // by a colleague, as before the save
  await app.field('Auto-Start Server').click()
  await save(app)
  await expect.poll(() => dayz.record.process?.launch_on_startup).toBe(false)
  expect(dayz.record.process?.launch_params).toEqual(['-old', '-theirs'])
})

test('an operator plans how players are warned and kicked', async ({ app, agent }) => {
  const dayz = agent.addServer()
  await app.openServer(dayz.id, 'Settings')
  await app.press('Notifications')
  await app.press('Shutdown Notification')
  await app.press('Kick on countdown')
  await app.fill('Kick Timer (seconds):', '150')
  await app.sees("After stop (won't run)")
  await app.fill('Duration (seconds):', '300')
  await app.sees('150s before stop')
  await app.fill('Interval (seconds):', '')
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.game?.notifications).toEqual({
    shutdown: {
      enabled: true,
      timer: 300,
      interval: 5,
      message: 'Server is restarting in {{countdown}} seconds',
      kick: { engage: true, timer: 150, message: 'Server is stopping' },
      lock: { engage: false, timer: 60 },
    },
    update_game: null,
    update_mod: null,
  })
})

test('an operator browses for what is backed up, and learns what it will take', async ({ app, agent }) => {
  const dayz = agent.addServer({ files: { "mpmissions/Bob's world/data.bin": 'x'.repeat(2_048) } })
  dayz.record.process!.backups!.target = 'nas'
  agent.refuse('list_backup_targets', 'permission-denied')
  await app.openServer(dayz.id, 'Settings')
  await app.press('Server Operations')
  await app.sees('No scheduled paths')
  await app.choose('Backup Target', 'Local storage (default)')
  await app.choose('Backup Target', 'S3 · nas') // which nobody may call unknown without a list
  await app.page.getByRole('button', { name: 'Browse' }).last().click()
  const selector = app.within('Select Backup Directory')
  await selector.root.getByRole('treeitem', { name: 'mpmissions' }).click()
  await app.page.keyboard.press('ArrowRight')
  await selector.sees("Bob's world")
  await selector.root.getByRole('treeitem', { name: "Bob's world" }).click()
  await selector.press('Select Directory')
  await app.sees('168 copies, 336 KB')
  await save(app)
  await expect
    .poll(() => dayz.record.process?.backups)
    .toMatchObject({ filelist: ["mpmissions/Bob's world"], target: 'nas' })
})

test('a wipe is planned for every week, and can be had at once', async ({ app, agent }) => {
  const dayz = agent.addServer({ files: { 'mpmissions/a/storage_1/data.bin': 'x', 'server.cfg': 'x' } })
  await app.openServer(dayz.id, 'Maintenance')
  await app.sees('Storage wipe is not configured')
  await app.press('Open Settings')
  await app.field('Storage Wipe').click()
  await app.choose('Wipe Type', 'persistence')
  await app.sees(/^Backup paths must be defined/) // a backup is to be made first
  await app.press('Recurring (cron)')
  await app.choose(/^Frequency/, 'weekly')
  await app.press('Sun')
  await app.page.getByRole('button', { name: 'Mon', pressed: true }).waitFor() // it needs a day
  await app.press('Sun')
  await app.press('Wed')
  await app.page.getByText('Schedule', { exact: true }).click() // names several fields, so it changes none
  await save(app)
  await app.sees('Configuration updated')
  expect(dayz.record.features?.storage_wipe).toMatchObject({
    enabled: true,
    cron: true,
    schedule: '0 0 4 * * 0,3',
    dayz: { flag: 'persistence' },
  })

  await app.press('Maintenance')
  await app.sees('0 0 4 * * 0,3')
  await app.sees(/^Backup paths must be defined/)
  await app.press('Server wipe')
  await app.press('Yes')
  await app.sees('Server wipe completed successfully')
  expect(dayz.files.files()).toEqual(['server.cfg'])
})

test('a server that an operator deletes is gone at once', async ({ app, agent }) => {
  for (const id of ['dayz-old', 'dayz-new']) agent.addServer({ id })
  await app.openServer('dayz-old', 'Settings')
  await app.press('Dangerzone')
  await app.press('Delete Server')
  await app.press('Yes')
  await app.sees('"dayz-old" deleted')
  const servers = app.page.locator('[data-tour=servers-overview]')
  // Without a reason the list is read every 10 s.
  await expect.poll(() => servers.innerText(), { timeout: 5_000 }).toBe('dayz-new')
})

describe('edits that are not saved', () => {
  test('are asked about on every way out', async ({ app, agent }) => {
    const [dayz, other] = [agent.addServer({ name: 'Here' }), agent.addServer({ name: 'There' })]
    await app.openServer(dayz.id, 'Settings')
    const isStillHere = async () => expect(await app.field('Game Port').inputValue()).toBe('2999')
    await app.fill('Game Port', '2999')

    await app.press('Dangerzone')
    await app.press('Force-Kill Server / Reset state')
    await app.press('Overview')
    await app.within('Unsaved Changes').press('Cancel')
    await isStillHere()
    await app.openServer(other.id)
    await app.within('Unsaved Changes').press('Cancel')
    await isStillHere()

    const questions: string[] = []
    app.page.on('dialog', async dialog => {
      questions.push(dialog.type())
      await dialog.dismiss()
    })
    await app.page.close({ runBeforeUnload: true })
    await expect.poll(() => questions).toEqual(['beforeunload'])
    await isStillHere()
    const answers = agent.hold('server_update')
    await save(app)
    await agent.received('server_update')
    await app.page.close({ runBeforeUnload: true })
    await expect.poll(() => questions).toHaveLength(2)
    answers.release()
    await app.fill('Game Port', '3999') // as soon as the fields are free again
    expect(dayz.record.process?.ports?.game).toBe(2999)

    await app.press('Overview')
    await app.within('Unsaved Changes').press('Proceed Anyway')
    await app.openServer(other.id)
    await app.sees('There')
  })
})

describe('when the right to change a server goes', () => {
  test.override('agentOptions', { user: { permissions: ['server.list', 'server.view', 'server.update'] } })

  test('the operator hears that unsaved settings went too', async ({ app, agent }) => {
    app.expectError(/WebSocket/)
    const dayz = agent.addServer()
    await app.openServer(dayz.id, 'Settings')
    await app.fill('Query Port', '2500')
    agent.users.first.permissions = ['server.list', 'server.view']
    agent.hangUp()
    await app.sees(/the unsaved changes in it are lost/)
    await app.page.getByRole('tab', { name: 'Overview', selected: true }).waitFor()
  })
})
