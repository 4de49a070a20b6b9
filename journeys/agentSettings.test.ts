/*
 * Takes the settings of an agent through the work of an operator: scheduled tasks, backup targets,
 * the configuration file, Steam accounts, plug-ins, firewall rules and user spaces. Each test
 * opens the settings in the page, acts through what is visible there, and then compares the
 * simulated agent's own data or the requests it received. The simulator's state is also changed
 * directly, to stand for another operator or for what was there before. Answers that are refused,
 * held, lost or outdated bring about the moments in which a screen could show or send something
 * wrong.
 */
import { runTask } from '../simulator/agent/tasks'
import { describe } from 'vitest'
import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

test('an operator plans a weekly task step by step, changes it and reads its runs', async ({
  app,
  agent,
}) => {
  await app.openAgent('settings')
  await agent.received('task_operations_list')
  const server = agent.addServer({ id: 'dayz', name: 'Chernarus' }) // after the screen has asked for servers
  await app.press('Create task')
  const drawer = app.within('Create task')
  await drawer.press(/^Guided setup/)
  await drawer.sees('Step 1 of 5')
  await drawer.press('Next')
  await drawer.sees('Place script files in the')
  await drawer.press('Next')
  await drawer.press(/^Server operation/)
  await drawer.choose(/^Server/, 'Chernarus')
  await drawer.choose(/^Operation/, 'backup.create')
  await drawer.fill('keep', '14')
  await drawer.press('Next')
  await drawer.press('Recurring (cron)')
  await drawer.choose(/^Frequency/, 'Weekly')
  await drawer.press('Wed')
  await drawer.press('Next')
  // The six fields start with the seconds, and 0 and 3 are Sunday and Wednesday: 04:00:00 on both
  // days. Only Wed was pressed, so Sunday came with the choice of Weekly.
  await drawer.sees('0 0 4 * * 0,3 (schedule.cron)')
  await drawer.press('Create task')
  await app.sees('Task created')
  const [task] = agent.tasks
  // The text '14' arrives as a number, and compress is sent although nobody touched it.
  expect(task).toMatchObject({
    task_type: 'task.operation',
    operation: 'backup.create',
    server: server.id,
    enabled: true,
    schedule: '0 0 4 * * 0,3',
    schedule_type: 'schedule.cron',
    parameters: { keep: 14, compress: true },
  })

  await app.press('backup.create')
  const edit = app.within('backup.create')
  expect(await edit.field('keep').inputValue()).toBe('14') // the list doesn't tell it
  await edit.press('Enabled')
  // Only one save is refused. The drawer keeps its edits, so pressing the same button again sends
  // them.
  agent.refuse('task_update', 'agent-busy', 'Try later', { times: 1 })
  await edit.press('Save changes')
  await app.sees('Could not update task: [agent-busy] Try later')
  await edit.press('Save changes')
  await app.sees('Disabled')
  expect(agent.tasks[0]).toMatchObject({ enabled: false, parameters: { keep: 14 } })

  // Runs the task in the simulator right away, so the history has an entry without waiting for the
  // schedule.
  runTask(agent, task!.task_id!)
  await app.press('Actions: backup.create')
  await app.press('Execution history')
  await app.within('Task execution history').press('Toggle details')
  await app.sees('backup.create is done')
  await app.sees('keep=14')
})

test('a script gets the argument that was typed last, too', async ({ app, agent }) => {
  await app.openAgent('settings')
  await app.press('Create task')
  const drawer = app.within('Create task')
  await drawer.press(/^Advanced/)
  await drawer.press('Next')
  await drawer.fill(/^Script file/, 'clean.sh')
  await drawer.press('Recurring (cron)')
  const argument = drawer.field('Argument value')
  await argument.fill(' ') // a script may want one
  await argument.press('Enter')
  // Each pasted line becomes an argument of its own. '14 days ' keeps its trailing blank, and the
  // line break at the end adds no empty argument.
  await app.page.evaluate(() => navigator.clipboard.writeText('--keep\n14 days \n'))
  await argument.press('Control+V')
  // Left in the field without Enter; creating the task has to take it along as the fourth
  // argument.
  await argument.fill('--all')
  await drawer.press('Create task')
  await app.sees('Task created')
  const parameters = [' ', '--keep', '14 days ', '--all']
  // No time was chosen, so the recurring schedule stands at its starting value, daily at 04:00.
  expect(agent.tasks[0]).toMatchObject({ file: 'clean.sh', parameters, schedule: '0 0 4 * * *' })

  const { page } = app
  // Playwright sets a time zone only when it makes a context, so the devtools protocol changes it
  // for the page that is already open.
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setTimezoneOverride', { timezoneId: 'Europe/Berlin' })
  // Put straight into the simulator's task, as a plain time without a zone, so the page has to
  // read it by some clock.
  Object.assign(agent.tasks[0]!, { schedule: '2024-03-31T04:00', schedule_type: 'schedule.simple' })
  await app.press('clean.sh')
  const task = app.within('clean.sh')
  await task.sees('By your clock, this time is over.')
  await task.press(/^Date and time/)
  await page.getByLabel('Hour').fill('')
  // The first digit alone means two o'clock, an hour that this day lacks in Berlin. A field that
  // corrected it at once would spoil the 20.
  await page.keyboard.type('20') // the clocks skip two o'clock on this day
  await task.sees('Mar 31, 2024 20:00')
  await page.getByLabel('Hour').click()
  await page.keyboard.type('4') // in place of the 20
  await page.keyboard.press('Enter')
  await task.sees('Mar 31, 2024 04:00')
  // The hour is back at the saved 04:00, so this argument is the only change. Text that was not
  // confirmed by Enter has to count as well, and Escape must ask before it is lost.
  await task.fill('Argument value', '--half')
  await page.keyboard.press('Escape')
  await app.within('Unsaved Changes').press('Cancel')
  await task.press('Remove: --half') // it counts since the question took the focus
  await page.keyboard.press('Escape') // nothing is left to lose
  await app.missesText('Save changes')
})

test('an operator gives a backup target a new secret, and only that is sent', async ({ app, agent }) => {
  agent.backupTargets.push({
    id: 's3-1',
    type: 's3',
    mode: 'path',
    endpoint: 'https://s3.example/',
    bucket: 'game-backups',
    access_key: 'KEY',
    secret_key: 'old',
    bytes_stored: 2048,
    status: 'ok',
  })
  await app.openAgent('settings')
  await app.press('Backup Targets')
  await app.sees('s3.example')
  // The secret itself must not appear on the page, although the agent has one stored.
  await app.missesText('old')
  await app.press('Edit')
  const drawer = app.within('game-backups')
  await drawer.fill('Secret Key', 'new')

  // A failed check comes with the status "ok".
  const status = { ok: false, error: 'The key is wrong' }
  // The action as such succeeds, and only the status inside its answer tells of the failure, so
  // the drawer has to look there.
  agent.answer('check_s3_backup_target', { parameters: { backup_target: { status } } }, { times: 1 })
  await drawer.press('Check Connection')
  await drawer.sees('The key is wrong')
  // Held before saving, so the update is through while the list is still being read again.
  const list = agent.hold('list_backup_targets')
  await drawer.press('Save Changes')
  await app.sees('Backup target updated')
  await drawer.sees('Saving...') // until the list has the new values, too
  list.release()
  await app.missesText('Only changed fields are sent.')
  // Besides the id there is only the field that was edited; the other values must not be sent
  // along.
  expect(agent.requestsFor('update_backup_target')).toEqual([{ id: 's3-1', secret_key: 'new' }])

  await app.press('Edit')
  await drawer.fill('Bucket name', 'moved')
  // The agent makes the change but its answer never arrives. The page learns the outcome from the
  // list, where the bucket is already called moved.
  agent.loseAnswer('update_backup_target')
  await drawer.press('Save Changes')
  await app.within('moved').sees('Only changed fields are sent.') // the list was read again
  await app.page.keyboard.press('Escape') // nothing is left to save, so nothing is asked
  await app.missesText('Only changed fields are sent.')

  await app.press('Delete')
  const question = app.within('Delete Backup Target')
  await question.sees('Delete bucket "moved" on s3.example?')
  await question.press('Delete')
  await app.sees('No backup targets yet')
})

test('the configuration is saved first and applied later', async ({ app, agent }) => {
  // The file ends its lines with CRLF, while the text below is typed with plain line breaks.
  // Saving has to give back the file's own kind, as the comparison after it shows.
  agent.config.stored = 'port = 8090\r\n'
  await app.openAgent('settings')
  await app.press('Agent Config')
  const editor = app.page.getByRole('textbox', { name: 'Agent configuration' })
  await editor.press('ControlOrMeta+a')
  await editor.pressSequentially('port = 9000\nlog =')
  // dispatchEvent returns false when a listener has prevented the default of a cancelable event,
  // so false means that the page has caught the drop. It goes to the element that has the focus,
  // here the editor.
  const passesDrops = () =>
    dispatchEvent.call(document.activeElement, new DragEvent('drop', { bubbles: true, cancelable: true }))
  expect(await app.page.evaluate(passesDrops)).toBe(false) // or a file would open in place of the manager
  await app.press('Save')
  await app.sees(/Could not save the agent configuration: \[config-error\] Line 2/)

  await app.press('Backup Targets') // leaving asks before the edits are lost
  await app.within('Unsaved Changes').press('Cancel')
  // Typing goes on where it stopped, which completes the second line to 'log = 1'.
  await editor.pressSequentially(' 1')
  await app.press('Save')
  await app.sees('Previous file saved at config.toml.bak')
  // Saving changes the stored file only; what is applied stays the same until Reload.
  expect(agent.config).toEqual({ stored: 'port = 9000\r\nlog = 1', applied: 'port = 8090\n' })

  await app.press('Reload')
  await app.sees('Restart required for some keys')
  expect(agent.config.applied).toBe(agent.config.stored)
  // A trial click makes all of Playwright's checks and waits for the button to be usable, but does
  // not press it.
  await app.page.getByRole('button', { name: 'Reload' }).click({ trial: true }) // once the file has been read again

  agent.config.stored = 'port = 9001' // by another operator
  // Now the editor has an edit of its own on top of a file that has changed meanwhile. Saving must
  // ask first, and No has to leave the other operator's text in place.
  await editor.press('ControlOrMeta+End')
  await editor.pressSequentially('2')
  await app.press('Save')
  await app.sees(/has changed on the server/)
  await app.press('No')
  await app.sees('config.toml is not saved')
  expect(agent.config.stored).toBe('port = 9001')
  // The opposite choice: the edits are given up, and the file as it is now has to appear in the
  // editor.
  await app.press('Reload')
  await app.sees(/Unsaved edits in this editor will be replaced/)
  await app.press('Yes')
  await app.page.locator('.view-lines').getByText('port = 9001').waitFor()
})

test('Steam asks for the code that it has mailed', async ({ app, agent }) => {
  agent.steam.guard = { needs: 'email_code', code: 'F7K2' }
  await app.openAgent('settings')
  await app.press('Steam')
  await app.sees('Not signed in')
  await app.press('Sign in')
  await app.fill('Username', 'velmora')
  await app.fill(/^Password/, 'simulated-steam')
  await app.press('Sign in')
  await app.sees('Enter the code sent to your email.')
  const selected = () => app.page.evaluate(() => getSelection()?.toString())
  // Typed without choosing a field, which works only if the code field has taken the focus by
  // itself.
  await app.page.keyboard.type('OLD0')
  await app.press('Sign in')
  // After a rejection the old code is selected, so typing replaces it. Otherwise the next request
  // would carry OLD0OLD1.
  await expect.poll(selected).toBe('OLD0')
  await app.page.keyboard.type('OLD1')
  // An expired code leads back to the first step, so the password has to be given again before a
  // new code counts.
  agent.refuse('steam_authorize', 'code-expired', 'The code is too old', { times: 1 })
  await app.press('Sign in')
  await app.sees('[code-expired] The code is too old')
  await app.fill(/^Password/, 'simulated-steam')
  await app.press('Sign in')
  await app.fill('Email code', 'F7K2')
  await app.press('Sign in')
  await app.sees('velmora (DE)')
  // Each request carries either the password or a code, never both, and each press of the button
  // sends exactly one.
  expect(agent.requestsFor('steam_authorize')).toEqual([
    { username: 'velmora', password: 'simulated-steam' },
    { username: 'velmora', auth_code: 'OLD0' },
    { username: 'velmora', auth_code: 'OLD1' },
    { username: 'velmora', password: 'simulated-steam' },
    { username: 'velmora', auth_code: 'F7K2' },
  ])
  // The answer to the sign-out comes only after the next name has been typed. It must not empty
  // the form that is in use by then.
  const signOut = agent.hold('steam_forget')
  await app.press('Sign out')
  await app.press('Sign in')
  await app.fill('Username', 'night')
  signOut.release()
  await app.sees('Not signed in')
  expect(await app.field('Username').inputValue()).toBe('night')
})

test('the status tells how a Steam sign-in ended whose answer was lost', async ({ app, agent }) => {
  agent.steam.guard = { needs: 'email_code', code: 'F7K2' }
  await app.openAgent('settings')
  await app.press('Steam')
  await app.press('Sign in')
  await app.fill('Username', 'velmora')
  await app.fill(/^Password/, 'simulated-steam')
  // The agent handles the request but the page gets no answer. It has to find out that a code is
  // needed by asking for the status.
  agent.loseAnswer('steam_authorize')
  await app.press('Sign in')
  await app.sees('Enter the code sent to your email.')
  await app.page.keyboard.type('F7K2')
  agent.loseAnswer('steam_authorize')
  await app.press('Sign in')
  await app.sees('velmora (DE)')
  await app.missesText('Email code')
  // One request for the password and one for the code: neither was repeated because its answer was
  // missing.
  expect(agent.requestsFor('steam_authorize')).toHaveLength(2)
})

test('another Steam account signs in as soon as the last one is out, although its status takes long', async ({
  app,
  agent,
}) => {
  agent.steam.accounts = [{ username: 'velmora', ready: true }]
  await app.openAgent('settings')
  await app.press('Steam')
  await app.sees('Signed in')
  // This hold is never released, so the status asked for after the sign-out stays unanswered to
  // the end. With times: 1 the later requests are not held.
  agent.hold('steam_status', { times: 1 })
  await app.press('Sign out')
  await agent.received('steam_status', 2)
  await app.press('Sign in')
  await app.fill('Username', 'night')
  await app.fill(/^Password/, 'simulated-steam')
  await app.press('Sign in')
  await app.sees('night (DE)')
})

test('a plug-in that arrives brings its tab', async ({ app, agent }) => {
  agent.plugins.length = 0
  await app.openAgent('settings')
  await app.press('Steam CDN')
  await app.sees('cache1-fra1.steam.example')
  await app.press('Plugins')
  await app.press('Install Steam plugin')
  // Names match by part unless exact is set, so 'Steam CDN' would otherwise be taken for the tab
  // that is awaited.
  await app.page.getByRole('tab', { name: 'Steam', exact: true }).waitFor()
  await app.missesText('Steam CDN')
  const outcome = app.page.getByText('steamdownloader updated to 1.4.0.')
  await expect.poll(() => outcome.count()).toBe(2) // there, and wherever the operator is

  const download = agent.hold('plugin_download')
  await app.press('Plugin actions: steamdownloader')
  await app.press('Update')
  await agent.received('plugin_download', 2)
  // Set back by hand so that the list read on return shows 1.3.0. That text can go only if the end
  // of the download makes the new screen read the list again.
  agent.plugins[0]!.version = '1.3.0'
  await app.open('/')
  await app.openAgent('settings')
  await app.press('Plugins')
  await app.sees('1.3.0')
  download.release()
  await app.missesText('1.3.0') // though the list that began it has gone
})

describe('with the firewall of a Linux host', () => {
  // The flag is in the page's storage from the start, and the tests of this group then open the
  // Firewall tab.
  test.override('stored', {
    localStorage: { velmora_manager_feature_flags: '{"firewall_manager_linux":true}' },
  })

  test('a rule is known by its comment', async ({ app, agent }) => {
    // The name ends in the id of the server added below, and its row is expected to be marked as
    // managed.
    agent.firewallRules.push({
      name: 'TXVelmora_dayz',
      description: 'TXVelmora_dayz',
      direction: 'in',
      action: 'allow',
      protocol: 'udp',
      local_port: '2302',
      local_addr: 'any',
    })
    agent.addServer({ id: 'dayz' })
    await app.openAgent('settings')
    await app.press('Firewall')
    await app.rowWith('TXVelmora_dayz').sees('Managed Firewall Entry')
    await app.press('Add Rule')
    const create = app.within('New firewall rule')
    await create.fill(/^Comment/, 'Web panel')
    await create.fill(/^Local port/, '443')
    await create.fill('Remote address', '10.0.0.0/8')
    await create.press('Create Rule')
    await app.sees('Firewall rule created')

    await app.rowWith('Web panel').press('Edit')
    const edit = app.within('Edit Firewall Rule')
    await edit.fill('Comment / identity', 'Night watch')
    await edit.fill('Remote address', '')
    await edit.press('Save Changes')
    const question = app.within('Confirm Firewall Rule Update')
    // Cancelling the question sends nothing and leaves the edit open, so Save Changes can be
    // pressed again.
    await question.press('Cancel')
    expect(agent.requestsFor('firewall_rule_update')).toEqual([])
    await edit.press('Save Changes')
    await question.press('Confirm Update')
    await app.sees('Firewall rule updated')
    // The rule is addressed by its former comment, while the new one travels as its description.
    // The emptied address is sent as '' and not left out, so the agent learns that it was cleared.
    expect(agent.requestsFor('firewall_rule_update')).toMatchObject([
      { name: 'Web panel', description: 'Night watch', remote_addr: '', local_port: '443' },
    ])
    await app.rowWith('Night watch').press('Delete')
    // Held before the deletion is confirmed, so the reading of the list that follows it is seen
    // under way.
    const list = agent.hold('firewall_list')
    await app.within('Delete Firewall Rule').press('Confirm Delete')
    // Some firewalls take long, and the rule still stands there.
    await app.page.locator('.panel-head .spinner').waitFor()
    list.release()
    await app.missesText('Night watch')
    // What remains is the rule of the server; only the one made here was deleted.
    expect(agent.firewallRules).toHaveLength(1)
  })

  test('two quick saves both count, although the agent still shows what was before them', async ({
    app,
    agent,
  }) => {
    agent.tasks.push({
      task_id: 7, // some agents number them
      task_type: 'task.script',
      executor: 'bash',
      file: 'clean.sh',
      enabled: true,
      schedule: '0 0 4 * * *',
      schedule_type: 'schedule.cron',
    })
    agent.firewallRules.push({
      description: 'Panel',
      direction: 'in',
      action: 'allow',
      protocol: 'tcp',
      local_port: '443',
      local_addr: 'any',
    })
    agent.users.roles.push({ name: 'moderators', permissions: ['server.view'], servers: [] })
    // A deep copy, because the saves change the simulator's own objects. Without it the fixed
    // answers below would show each change at once, and no list would be outdated.
    const before = structuredClone({
      task_info: { task: agent.tasks[0] },
      tasks_list: { tasks: agent.tasks },
      firewall_list: { rules: agent.firewallRules },
      list_roles: { roles: agent.users.roles },
    })
    // From here on these four actions answer with the copy, whatever has been saved since.
    for (const [action, parameters] of Object.entries(before)) agent.answer(action, { parameters })
    const drawer = app.page.getByRole('dialog')

    await app.openAgent('settings')
    await app.press('clean.sh')
    await app.fill(/^Script file/, 'tidy.sh')
    await app.press('Save changes')
    // The row has to show the new file name although the agent still answers with clean.sh, and
    // the second edit starts from it.
    await app.press('tidy.sh')
    await app.within('tidy.sh').press('Enabled')
    await app.press('Save changes')
    await drawer.waitFor({ state: 'detached' })
    // Both saves are in: the second one switched the task off without bringing back the old file
    // name.
    expect(agent.tasks).toMatchObject([{ file: 'tidy.sh', enabled: false }])

    await app.press('Firewall')
    await app.rowWith('Panel').press('Edit')
    await app.choose(/^Action/, 'block')
    await app.press('Save Changes')
    await app.press('Confirm Update')
    // Found by its new action, which the agent's outdated list does not tell.
    await app.rowWith('BLOCK').press('Edit')
    await app.fill(/^Local port/, '8443')
    await app.press('Save Changes')
    await app.press('Confirm Update')
    await drawer.waitFor({ state: 'detached' })
    expect(agent.firewallRules).toMatchObject([{ action: 'block', local_port: '8443' }])

    await app.openAgent('users')
    await app.press('Roles')
    // Each round opens the role again and adds one permission. If the second round started from
    // the agent's outdated answer, saving it would drop server.rcon.
    for (const permission of [/^server.rcon/, /^server.stop/]) {
      await app.press('moderators')
      await app.within('moderators').press(permission)
      await app.press('Save')
      await drawer.waitFor({ state: 'detached' })
    }
    expect(agent.users.roles.at(-1)!.permissions).toEqual(['server.view', 'server.rcon', 'server.stop'])
  })
})

describe('for a user who may only see tasks', () => {
  // The user may see tasks but has no permission to change them, nor any for backup targets.
  test.override('agentOptions', { user: { name: 'marek', permissions: ['agent.system_info', 'tasks.view'] } })

  test('nothing else is offered', async ({ app, agent }) => {
    agent.tasks.push({
      task_id: 'a',
      file: 'clean.sh',
      executor: 'bash',
      schedule: '0 0 4 * * *',
      enabled: true,
    })
    await app.openAgent('settings')
    await app.sees('clean.sh')
    await app.missesText('Create task')
    await app.missesText('Backup Targets')
    // The menu is opened first, so that a missing 'Delete task' does not merely mean that the menu
    // is closed.
    await app.press('Actions: clean.sh')
    await app.missesText('Delete task')
  })
})

test('a user space comes with an account of its own, and goes only by its name', async ({ app, agent }) => {
  await app.openAgent('settings')
  // Debug mode is turned on in the store directly, without going through the screens, before the
  // tab for user spaces is used.
  await callStore(app, 'torvex-velmora-manager', 'setDebugModeStatus', true)
  await app.press('User Spaces')
  await app.press('Add User Space')
  const create = app.within('New user space')
  await create.fill(/^Space ID/, 'east side')
  // The blank is not allowed and the hint says so, yet the space can be created: the blank becomes
  // a dash, which gives east-side.
  await create.sees('Only letters, numbers, dots, underscores and dashes are allowed.')
  await create.press('Create Space')
  await app.sees('User space "east-side" created')
  await app.press('Done')
  // This is the simulator's own object, so the password changed further down can be read from it
  // again.
  const [space] = agent.userSpaces
  // Once Done is pressed, the password of the new account must be nowhere on the page.
  await app.missesText(space!.system_password!)

  await app.press('Change Password')
  const change = app.within('Change password for "east-side"')
  await change.fill(/^New password/, 'fresh')
  await change.press('Update Password')
  await app.sees('User space password updated')
  expect(space!.system_password).toBe('fresh')

  await app.press('Delete')
  const question = app.within('Delete User Space')
  await question.fill('Confirm space ID', 'EAST-SIDE')
  // Upper and lower case count: the button stays disabled until the ID is typed exactly as it is.
  expect(await question.root.getByRole('button', { name: 'Delete' }).isDisabled()).toBe(true)
  await question.fill('Confirm space ID', 'east-side')
  await question.press('Delete')
  await app.sees('No user spaces yet')
})
