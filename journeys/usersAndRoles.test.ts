import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

test('a new user gets a password that shows once, and roles one of which is refused', async ({
  app,
  agent,
}) => {
  agent.users.roles.push({ name: 'moderators', permissions: ['server.rcon'], servers: [] })
  agent.users.roles.push({ name: 'builders', permissions: ['server.deploy'], servers: [] })
  await app.openAgent('users')
  await app.press('Add new User')
  const create = app.within('Add new User')
  await create.fill(/^User Name/, 'night shift')
  await create.sees('Only letters, numbers, dots, underscores and dashes are allowed.')
  const creation = agent.hold('create_user')
  await create.press('Create')
  await agent.received('create_user')
  await app.page.evaluate(() => history.back())
  await app.sees(/^The new user's password is shown only once/)
  await app.press('Cancel')
  creation.release()
  await app.sees('User "night-shift" created')
  await app.page.evaluate(() => history.back())
  await app.within('Password').press('Cancel')
  const { password } = agent.users.find('night-shift')!
  expect(await app.field('Password').inputValue()).toBe(password)
  await app.page.keyboard.press('Escape')
  await app.press('Ok')

  await app.press('night-shift')
  const roles = app.within('night-shift')
  await roles.press('moderators')
  const list = agent.hold('list_users')
  await roles.press('Save')
  await app.sees('User "night-shift" assigned 1 roles')
  expect(agent.users.find('night-shift')!.roles).toEqual(['default', 'moderators'])
  await roles.sees('Saving...') // else it could be opened again as it was before
  list.release()
  await app.missesText('Saving...')
  await app.sees('2 role(s)')

  await app.press('night-shift')
  await roles.press('moderators')
  await roles.press('builders')
  agent.refuse('user_revoke_roles', 'role-locked')
  await roles.press('Save')
  await app.sees('Failed to revoke role: [role-locked]')
  await expect.poll(() => roles.field('builders').isChecked()).toBe(true) // the list was read again
  expect(await roles.field('moderators').isChecked()).toBe(true)
  await roles.press('moderators')
  await app.page.keyboard.press('Escape')
  await app.sees('Unsaved Changes')
  await app.page.keyboard.press('Escape') // means no
  expect(await roles.field('moderators').isChecked()).toBe(false)
  await roles.press('moderators') // as it was
  await app.page.keyboard.press('Escape')

  await app.press('Actions: night-shift')
  await app.press('Change password')
  const change = app.within('Change password for night-shift')
  await change.fill(/^New Password/, 'two words')
  expect(await change.root.getByRole('button', { name: 'Update password' }).isDisabled()).toBe(true)
  await change.fill(/^New Password/, 'fresh-secret')
  await change.press('Update password')
  await app.sees('Password changed for user "night-shift"')
  expect(agent.users.find('night-shift')!.password).toBe('fresh-secret')
})

test('a role is made and restricted to a server, and the audit log tells of it without secrets', async ({
  app,
  agent,
}) => {
  agent.addServer({ id: 'dayz' })
  agent.users.roles.push({ name: 'owners', permissions: ['*'], servers: [] })
  await app.openAgent('users')
  await app.press('Roles')
  await app.rowWith('owners').sees('All permissions')
  await app.press('Create new Role')
  const create = app.within('Create new Role')
  await create.fill(/^Role Name/, 'moderators')
  await create.press(/^server.rcon/)
  await create.press('Create')
  const outcome = app.page.getByRole('alert').filter({ hasText: 'Role "moderators" created' })
  await outcome.getByText(AGENT, { exact: true }).waitFor() // for whoever is elsewhere by then
  const role = () => agent.users.roles.find(({ name }) => name === 'moderators')
  expect(role()!.permissions).toContain('user.whoami')

  await app.press('Actions: owners')
  const list = agent.hold('list_roles')
  await app.page.getByRole('button', { name: 'Delete', exact: true }).dblclick()
  await app.sees('Role "owners" deleted')
  await app.sees('Deleting...') // else a late second click would delete it again
  list.release()
  await app.missesText('Deleting...')
  expect(await app.page.getByRole('dialog').count()).toBe(0) // of the role under the menu

  await app.press('moderators')
  const edit = app.within('moderators')
  await edit.choose('Restrict role to specific server(s)', 'dayz')
  await edit.press(/^server.view/)
  // The next edit must not begin with the old scope.
  agent.refuse('list_roles', 'busy', '', { when: () => role()!.servers.length > 0 })
  await edit.press('Save')
  await expect.poll(() => role()!.servers).toEqual(['dayz'])
  await app.press('moderators')
  await edit.sees('dayz')
  agent.stopTricks('list_roles')
  agent.auditEvents.length = 0 // so that the first page has room for what follows
  await edit.press('Save')
  await expect.poll(() => agent.requestsFor('role_update')).toHaveLength(2)
  expect(role()!.servers).toEqual(['dayz'])
  expect(role()!.permissions).toEqual(expect.arrayContaining(['user.whoami', 'server.rcon', 'server.view']))

  agent.auditEvents.push({
    date: Math.floor(Date.now() / 1000) + 1,
    action: 'steam_authorize',
    user: 'ilse',
    session: 's',
    ip_address: '192.0.2.14',
    parameters: { username: 'a', auth_code: 'F7K2', steam_id: 76561198000000001n },
  })
  await app.press('Audit Log')
  await app.rowWith('steam_authorize').press('Toggle details')
  await app.sees('192.0.2.14')
  await app.sees('76561198000000001')
  await app.missesText('F7K2')
  await app.sees('role_update')
  const [{ since, days }] = agent.requestsFor('audit_events') as [{ since: number; days: number }]
  expect([new Date(since * 1000).getHours(), days]).toEqual([0, 2])
})
