import { describe } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

test.override('mode', 'browser')

test('an operator follows a download that begins, and cancels it', async ({ app, agent, outside }) => {
  outside.replies['GET /workshop/dayz.json'] = { body: [{ id: 1559212036, title: 'Community Framework' }] }
  agent.pace.workMs = 60_000
  agent.addServer({ id: 'a' })
  await app.openServer('a')
  await app.sees('No active downloads')

  void agent.downloads.run('mod_steam', 1559212036)
  await app.sees('1 downloads progressing...')
  void agent.downloads.run('title', 'dayz_pc')
  const dialog = app.within('Download Progress')
  agent.refuse('steam_cancel_download', 'download-error', 'Too late', { times: 1 })
  await dialog.rowWith('DayZ, PC').press('Cancel')
  await app.sees('Cancel failed: [download-error] Too late')
  await dialog.sees('DayZ, PC')

  await dialog.rowWith('Community Framework (1559212036)').press('Cancel')
  await dialog.missesText('Community Framework (1559212036)')
  expect(agent.downloads.running.map(({ id }) => id)).toEqual(['dayz_pc'])

  agent.downloads.cancel('title', 'dayz_pc') // the manager learns of it from the agent's list
  await app.missesText('Download Progress')

  await app.press('Feedback')
  await app.fill('Title *', 'Crash')
  void agent.downloads.run('title', 'rust_pc')
  await app.sees('1 downloads progressing...')
  expect(await app.page.getByText('Download Progress').isVisible()).toBe(false)
})

test('downloads that the agent does not tell are not taken for none', async ({ app, agent }) => {
  agent.refuse('steam_list_downloads', 'permission-denied')
  await app.openAgent()
  await agent.received('steam_list_downloads')
  await app.sees('Feedback')
  await app.missesText('No active downloads')
})

test('downloads change places only while nobody is at their list', async ({ app, agent }) => {
  agent.addServer({ id: 'a' })
  await app.openServer('a')
  await app.sees('No active downloads')
  agent.pace.workMs = 60_000
  void agent.downloads.run('title', 'dayz_pc')
  const dialog = app.within('Download Progress')
  const names = dialog.root.locator('li strong')
  await names.hover()
  agent.pace.workMs = 1_500
  void agent.downloads.run('title', 'rust_pc')
  await dialog.sees(/[2-8]0.00%/)
  expect(await names.allInnerTexts()).toEqual(['DayZ, PC', 'Rust, PC'])
  await app.page.mouse.move(0, 0)
  await expect.poll(() => names.allInnerTexts()).toEqual(['Rust, PC', 'DayZ, PC'])
})

test('a problem report is sent again after a failure, and carries no password', async ({
  app,
  agent,
  outside,
}) => {
  const secrets = { rcon_password: 'geheim', launch_params: ['-adminpassword=geheim'] }
  agent.addServer({ id: 'a', record: { process: secrets } })
  await app.openServer('a')
  await app.press('Feedback')
  await app.fill('Title *', 'Crash')
  await app.fill('Description *', 'The server crashes at noon.')
  await app.choose('Related Server (Optional)', 'a')

  outside.replies['POST /feedback/submissions'] = { status: 503, body: {} }
  await app.press('Submit Issue')
  await app.sees('Failed to submit feedback!')
  outside.replies['POST /feedback/submissions'] = { status: 201, body: {} }
  await app.press('Submit Issue')
  await app.sees('Issue Report Submitted')
  await app.missesText('Submit Issue')

  const report = outside.requests.at(-1)!
  expect(JSON.parse(report.body)).toMatchObject({ type: 'bug', summary: 'Crash' })
  expect(report.body).toContain('launch_params')
  expect(report.body).not.toContain('geheim')
})

describe('the own password', () => {
  test.override('stored', async ({ agent }) => ({
    agents: [
      {
        name: AGENT,
        url: agent.url,
        ...agent.credentials,
        displayName: 'Frankfurt',
        hierarchy: 4,
        autoConnect: false,
      },
    ],
  }))

  test('is changed, and the saved agent stays what it was', async ({ app, agent }) => {
    agent.addServer({ id: 'a' })
    await app.openServer('a')
    await app.press('Frankfurt')
    await app.press('Change your password')

    await app.fill('New Password *', agent.credentials.username)
    await app.press('Update password')
    await app.fill('New Password *', 'two words')
    await app.press('Update password')
    expect(agent.requestsFor('password')).toEqual([])

    agent.refuse('password', 'weak-password', 'Too short', { times: 1 })
    await app.fill('New Password *', 'fresh-secret')
    await app.press('Update password')
    await app.sees('Failed to change password: [weak-password] Too short')

    await app.press('Update password')
    await app.sees('Password changed')
    expect(agent.credentials.password).toBe('fresh-secret')
    const saved = await app.page.evaluate(() => JSON.parse(localStorage.websocketConnections))
    expect(saved).toMatchObject([{ name: AGENT, displayName: 'Frankfurt', hierarchy: 4, autoConnect: false }])

    agent.hangUp()
    await app.sees('Connection lost.')
    await app.missesText('Connection lost.')
  })

  test('stays when the agent says that it changed it but does not take the new one', async ({
    app,
    agent,
  }) => {
    agent.answer('password', {})
    agent.addServer({ id: 'a' })
    await app.openServer('a')
    await app.press('Frankfurt')
    await app.press('Change your password')
    await app.fill('New Password *', 'fresh-secret')
    await app.press('Update password')
    await app.sees('The agent does not accept the new password. The old one stays in use.')
    agent.hangUp()
    await app.sees('Connection lost.')
    await app.missesText('Connection lost.')
  })
})

test('an operator gets a token for programs once', async ({ app, agent }) => {
  agent.addServer({ id: 'a' })
  await app.openServer('a')
  await app.press(AGENT)
  await app.press('Change your password')
  await app.press('Generate token')
  await app.sees('Copy this token now. It will not be shown again.')
  for (const leave of [
    () => app.page.evaluate(() => history.back()),
    () => app.page.keyboard.press('Escape'),
  ]) {
    await leave()
    await app.sees(/^The new token is shown only once/)
    await app.press('Cancel')
  }
  expect(await app.field(/MCP token/).inputValue()).toContain(agent.mcpToken!.prefix)

  await app.press('Disable token')
  await app.press('Continue')
  await app.sees('No token is configured.')
  expect(agent.mcpToken).toBeUndefined()
})

describe.each(['desktop', 'browser'] as const)('with a second agent that waits, %s', mode => {
  test.override('mode', mode)
  test.override('stored', ({ agent }) => ({
    agents: [AGENT, 'second'].map(name => ({
      name,
      url: agent.url,
      ...agent.credentials,
      autoConnect: name === AGENT,
    })),
  }))

  test('an operator turns to it from the header', async ({ app, agent }) => {
    await app.openAgent()
    await app.sees('View Sessions')
    agent.refuse('whoami', 'unknown-user', undefined, { times: 1 })
    await app.press(AGENT)
    await app.press('second')
    await app.sees('Connection to second failed')
    await app.sees('The agent rejected this session.')
    await app.missesText('Connection lost.')
    expect(app.page.url()).toContain(`/agent/${AGENT}`)

    await app.press(AGENT)
    await app.press('second')
    await expect.poll(() => app.page.url()).toContain('/agent/second')
    await app.sees('View Sessions')
    await app.missesText('Connection lost.')
  })

  test('it opens although another one signs in meanwhile', async ({ app }) => {
    await app.openAgent()
    await app.open('/')
    await app.rowWith(AGENT).sees('Connected')
    let letPass = () => {}
    const isFree = new Promise<void>(done => (letPass = done))
    const asked = app.page.waitForRequest(/ws$/)
    await app.page.route(/ws$/, route => isFree.then(() => route.continue()), { times: 1 })
    await app.within('second').press('Access')
    await asked
    await app.within(AGENT).press('Menu')
    await app.press('Re-connect')
    await app.sees('Reconnected successfully')
    letPass()
    await expect.poll(() => app.page.url()).toContain('/agent/second')
  })
})

describe('with a second agent whose host is off', () => {
  test.override('mode', 'desktop')
  test.override('stored', async ({ agent }, { onCleanup }) => {
    const silent = await startAgent()
    onCleanup(() => silent.stop())
    silent.freeze()
    return {
      agents: [
        { name: AGENT, url: agent.url, ...agent.credentials, autoConnect: true },
        { name: 'silent', url: silent.url, ...silent.credentials, autoConnect: true },
      ],
    }
  })

  test('choosing it says why it fails, and the screen stays', async ({ app }) => {
    await app.openAgent()
    await app.press(AGENT)
    await app.press('silent')
    await app.sees('Connection to silent failed')
    await app.sees('The agent did not respond in time.')
    expect(app.page.url()).toContain(`/agent/${AGENT}`)
    await app.missesText('Connection lost.')
  })

  test('whoever goes on while its screen is awaited stays there', async ({ app }) => {
    await app.sees('silent')
    await app.page.clock.install()
    const failure = app.page.waitForEvent('console', log => log.text().includes('failed to become ready'))
    await app.open('/agent/silent')
    await app.open('/control-center')
    await app.sees('Connect to agents to manage servers from the Control Center')
    await app.open('/agent/silent')
    await app.press('Control Center') // which is still open
    await app.page.clock.runFor(30_000)
    await failure
    await app.sees('Connect to agents to manage servers from the Control Center')
  })
})
