import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const UNSURE = 'The agent did not answer in time. It may have done it all the same.'

test('servers come up again after a restart during which the connection breaks twice', async ({
  app,
  agent,
}) => {
  const record = { game: { notifications: { shutdown: { timer: 3 } } } }
  for (const state of ['server.running', 'server.running'] as const) agent.addServer({ state, record })
  await app.openAgent()
  await app.open(`/agents/${AGENT}/dashboard`)
  agent.ignore('server_start', { times: 1 })
  await app.press('Restart All')
  await agent.received('server_stop', 2)
  agent.hangUp() // while players are warned
  await agent.received('server_start')
  agent.hangUp()
  const outcome = app.page.getByText('Restart All: 2 restarted, 0 failed')
  await outcome.waitFor({ timeout: 45_000 })
  await expect
    .poll(() => agent.servers.map(({ state }) => state))
    .toEqual(['server.running', 'server.running'])
})

test('servers come up again after a restart during which the machine slept', async ({ app, agent }) => {
  agent.addServer({ state: 'server.running' })
  await app.openAgent()
  await app.open(`/agents/${AGENT}/dashboard`)
  await app.page.clock.install()
  agent.ignore('server_start', { times: 1 })
  app.expectError(/ERR_CONNECTION_REFUSED/)
  await app.press('Restart All')
  await agent.received('server_start')
  await app.page.clock.fastForward('03:00:00')
  await agent.goAway() // the connection hasn't outlasted the sleep, which shows only now
  await app.page.clock.fastForward('03:00:00')
  await agent.comeBack()
  const pass = () => app.page.clock.runFor(1_000).then(() => agent.servers[0]!.state)
  // In a greater hurry the page would find the agent too slow.
  await expect.poll(pass, { interval: 300, timeout: 45_000 }).toBe('server.running')
  await app.sees('Restart All: 1 restarted, 0 failed')
})

test('a server stays down that a colleague has run and stopped while a restart slept', async ({
  app,
  agent,
}) => {
  const servers = [1, 2].map(() => agent.addServer({ state: 'server.running' }))
  await app.openAgent()
  await app.open(`/agents/${AGENT}/dashboard`)
  await app.page.clock.install()
  agent.ignore('server_start', { times: 1 })
  app.expectError(/ERR_CONNECTION_REFUSED/)
  await app.press('Restart All')
  const { server } = await agent.received('server_start')
  const waiting = servers.find(({ id }) => id !== server)!
  await expect.poll(() => waiting.state).toBe('server.stopped')
  await agent.goAway()
  await app.page.clock.fastForward('03:00:00')
  for (const state of ['server.running', 'server.stopped'] as const) waiting.setState(state)
  await agent.comeBack()
  const pass = () =>
    app.page.clock.runFor(1_000).then(() => app.page.getByText('Restart All: ').allTextContents())
  await expect.poll(pass, { interval: 300, timeout: 45_000 }).toEqual(['Restart All: 1 restarted, 1 failed'])
  expect(waiting.state).toBe('server.stopped')
})

test('what may have been done is not called failed, and its list tells once the agent is back', async ({
  app,
  agent,
}) => {
  await app.openAgent('settings')
  await app.press('Backup Targets')
  await app.press('Add Backup Target')
  const target = app.within('New backup target')
  await target.fill(/^Hostname/, 's3.example')
  await target.fill(/^Bucket name/, 'game-backups')
  await target.fill(/^Access Key/, 'KEY')
  await target.fill(/^Secret Key/, 'secret')
  agent.loseAnswer('create_backup_target')
  await target.press('Create Target')
  await app.sees(UNSURE)
  await app.rowWith('game-backups').sees('s3.example')
  expect(await target.field(/^Bucket name/).inputValue()).toBe('game-backups') // the form stays as it was
  await app.page.keyboard.press('Escape')
  await app.press('Proceed Anyway')

  await app.openAgent('webhooks')
  await app.press('Create new WebHook')
  await app.press(/^Advanced Setup/)
  await app.press('Use Advanced Mode')
  await app.fill('URL', 'https://hooks.example/a')
  await app.choose('Event', 'server.started')
  await app.fill('Payload', '{}')
  agent.loseAnswer('create_webhook')
  await app.press('Create')
  await app.sees(UNSURE)
  await app.rowWith('server.started').sees('hooks.example')
  expect(await app.field('URL').inputValue()).toBe('https://hooks.example/a')
  expect([agent.backupTargets, agent.webhooks].map(list => list.length)).toEqual([1, 1])
})

test('a kill is not called failed when the agent goes away before its answer', async ({ app, agent }) => {
  app.expectError(/ERR_CONNECTION_REFUSED/)
  const dayz = agent.addServer({ state: 'server.running' })
  await app.openServer(dayz.id, 'Settings')
  await app.press('Dangerzone')
  agent.ignore('server_kill')
  await app.press('Kill Server Process')
  await agent.received('server_kill')
  await agent.goAway()
  await app.sees(UNSURE)
})

test('an agent has more time for what it changes than for a question', async ({ app, agent }) => {
  await app.openAgent('users')
  await app.press('Roles')
  await app.press('Create new Role')
  const create = app.within('Create new Role')
  await create.fill(/^Role Name/, 'moderators')
  agent.delay('create_role', 11_000)
  await create.press('Create')
  await app.sees('Role "moderators" created')
})

test('what was ticked stays when the agent is back and is read again', async ({ app, agent }) => {
  agent.users.roles.push({ name: 'builders', permissions: ['server.deploy'], servers: [] })
  agent.users.roles.push({ name: 'moderators', permissions: ['server.view'], servers: [] })
  const kim = agent.users.add({ name: 'kim', roles: ['default', 'moderators'] })
  await app.openAgent('users')
  await app.press('kim')
  const user = app.within('kim')
  await user.press('builders')
  await user.press('moderators')
  agent.loseAnswer('user_give_roles')
  await user.press('Save')
  await user.missesText('+ builders') // the list was read again
  await user.press('Save')
  await expect.poll(() => kim.roles).toEqual(['default', 'builders'])

  await app.press('Roles')
  await app.press('moderators')
  const role = app.within('moderators')
  await role.press(/^server.rcon/)
  agent.loseAnswer('role_update')
  await role.press('Save')
  await app.sees(UNSURE)
  await role.press(/^server.view/)
  const reads = agent.requestsFor('list_roles').length
  await expect.poll(() => agent.requestsFor('list_roles').length).toBeGreaterThan(reads)
  await role.press('Save')
  await expect.poll(() => agent.users.roles.at(-1)!.permissions).toEqual(['server.rcon'])
})

test('what was typed stays when the agent is back and is read again', async ({ app, agent }) => {
  agent.backupTargets.push({ id: 's3-1', type: 's3', bucket: 'day', endpoint: 's3.example', location: 'eu' })
  await app.openAgent('settings')
  await app.press('Backup Targets')
  await app.press('Edit')
  await app.fill(/^Bucket name/, 'night')
  agent.backupTargets[0]!.location = 'us' // by a colleague
  agent.loseAnswer('update_backup_target')
  await app.press('Save Changes')
  await expect.poll(() => app.field(/^Location/).inputValue()).toBe('us')
  await app.fill(/^Bucket name/, 'nights')
  await app.press('Save Changes')
  await app.sees('Backup target updated')
  expect(agent.backupTargets).toMatchObject([{ bucket: 'nights', location: 'us' }])

  await app.press('Agent Config')
  const editor = app.page.getByRole('textbox', { name: 'Agent configuration' })
  await editor.press('ControlOrMeta+a')
  await editor.pressSequentially('port = 9000')
  agent.loseAnswer('agent_config_write')
  await app.press('Save')
  await app.sees(UNSURE)
  await editor.pressSequentially('1')
  await agent.received('agent_config_read', 3) // after one for the screen and one for the save
  await app.press('Save')
  await expect.poll(() => agent.config.stored).toBe('port = 90001')
})

test('a copy that arrived without an answer is not called failed, and shows', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'run.sh': 'echo done' } })
  app.expectError(/blocked by CORS policy/) // as the browser may call a broken connection
  agent.transfers.losesAnswers = true
  await app.openServer(server.id, 'Files')
  const file = (name: string) => app.page.getByRole('treeitem', { name, exact: true })
  await file('run.sh').click({ button: 'right' })
  await app.press('Copy')
  await app.press('OK')
  await app.sees(UNSURE)
  await file('run - Copy.sh').waitFor()
})

test('an upload says what became of it, and why', async ({ app, agent }) => {
  const server = agent.addServer({ files: { 'run.sh': 'echo done' } })
  await app.openServer(server.id, 'Files')
  await app.page.getByRole('treeitem', { name: 'run.sh' }).waitFor()
  const paste = (...names: string[]) =>
    app.page.evaluate(names => {
      const clipboardData = new DataTransfer()
      for (const name of names) clipboardData.items.add(new File(['x'], name))
      document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    }, names)

  app.expectError(/blocked by CORS policy/) // as the browser may call a broken connection
  agent.transfers.losesAnswers = true
  await paste('a.txt')
  await app.sees(UNSURE)
  await app.missesText(/uploads? /i)
  agent.transfers.losesAnswers = false
  agent.transfers.refusal = { status: 200, text: '{"status":"error","error":"no-space"}' }
  await paste('b.txt', 'c.txt')
  await app.sees('2 of 2 uploads to root folder failed')
  await app.sees('[no-space]')

  agent.transfers.refusal = undefined
  const asking = agent.hold('file_upload', { times: 1 })
  await paste('d.txt', 'e.txt')
  await agent.received('file_upload', 4)
  await agent.restart()
  asking.release()
  await expect.poll(() => server.files.files(), { timeout: 20_000 }).toContain('e.txt')
  expect(server.files.files()).toContain('d.txt')
})

test('every tab that an agent was too slow for is read again by itself', async ({ app, agent }) => {
  const server = agent.addServer({ title: 'rust_pc', files: { 'run.sh': '' } })
  await app.openServer(server.id)
  for (const [tab, action, text] of [
    ['Metrics', 'query_server_metrics', 'No metrics data available'],
    ['Backups', 'query_backups', 'No backups'],
    ['Configuration', 'server_gameconfig_read', 'Server Name'],
    ['Settings', 'server', 'Launch Params'],
  ] as const) {
    agent.refuse(action, 'expired') // as after ten seconds without an answer
    await app.page.getByRole('tab', { name: tab }).click()
    await app.sees('The agent did not answer in time.')
    agent.stopTricks(action)
    await app.sees(text)
  }
})
