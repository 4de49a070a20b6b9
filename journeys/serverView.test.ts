import { describe } from 'vitest'
import type { ServerRecord } from '../src/core/protocol/servers'
import { goTime, type SimulatedServer } from '../simulator/agent/server'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

const warned = (seconds: number) => ({ game: { notifications: { shutdown: { timer: seconds } } } })

test('an operator calls a shutdown off', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running', record: warned(30) })
  await app.openServer(dayz.id)
  await app.press('Stop')
  await app.sees(/Stop: [12]\d/)
  await app.press('Cancel Shutdown')
  await app.sees('Shutdown cancelled')
  await app.press('Stop') // offered again
  await agent.received('server_stop', 2)
  expect(agent.requestsFor('server_stop_cancel')).toEqual([{ server: dayz.id }])
  expect(await app.page.getByText('Failed to stop').count()).toBe(0)
})

test('the shutdown before a game update counts down, and is called off with the update', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer({
    state: 'server.running',
    record: { game: { notifications: { update_game: { timer: 60 } } } },
  })
  void dayz.updateWhileRunning()
  await app.openServer(dayz.id)
  await app.sees(/Update: [345]\d/)
  await app.press('Cancel Shutdown')
  await app.sees('Shutdown cancelled')
  await app.press('Stop')
  await agent.received('server_stop')
  expect(agent.requestsFor('server_stop_cancel')).toEqual([{ server: dayz.id, force_update_skip: true }])
})

describe('a locked server', () => {
  test('is freed and started again', async ({ app, agent }) => {
    const dayz = agent.addServer()
    dayz.isLocked = true
    await app.openServer(dayz.id)
    await app.press('Start')
    await app.sees('Server start progressing')
    await expect.poll(() => dayz.state).toBe('server.running')
    expect(agent.requestsFor('server_force_kill')).toHaveLength(1)
    expect(agent.requestsFor('server_start')).toHaveLength(2)
  })

  test('that stays locked is tried six more times, and the operator learns of each', async ({
    app,
    agent,
  }) => {
    const dayz = agent.addServer()
    agent.refuse('server_start', 'server-locked', 'Held by process 812')
    await app.openServer(dayz.id)
    await app.sees('server-1')
    await app.page.clock.install()
    await app.press('Start')
    await agent.received('server_force_kill')
    dayz.setState('server.updating') // which the agent begins as soon as the server is free
    await app.sees('Updating...')
    for (let attempt = 2; attempt <= 7; attempt++) {
      await expect
        .poll(async () => {
          await app.page.clock.runFor(1_000)
          return agent.requestsFor('server_start').length
        })
        .toBe(attempt)
      await app.sees('Failed to start server: [server-locked] Held by process 812')
    }
    await app.page.clock.runFor(20_000)
    expect(agent.requestsFor('server_start')).toHaveLength(7)
    expect(agent.requestsFor('server_force_kill')).toHaveLength(1)
    dayz.setState('server.stopped')
    await app.press('Start') // free again
    await agent.received('server_start', 8)
  })
})

describe.each([
  ['an agent that restarts servers itself', '1.1.56', ['server_restart']],
  ['an older agent', '1.1.55', ['server_stop', 'server_start']],
])('with %s', (_, version, actions) => {
  test.override('agentOptions', { version })

  test('a restart asks about edits that are not saved, and is followed to its end', async ({
    app,
    agent,
  }) => {
    const dayz = agent.addServer({ state: 'server.running', record: warned(5) })
    await app.openServer(dayz.id, 'Settings')
    await app.fill('Query Port', '2999')

    await app.press('Restart')
    await app.within('Unsaved Settings Changes').press('Cancel')
    await app.press('Restart')
    await app.within('Unsaved Settings Changes').press('Proceed Anyway')
    await app.sees(/Restart: \d/)
    await app.open('/home')
    await app.press('Proceed Anyway')
    await expect
      .poll(() => dayz.events.map(({ event }) => event))
      .toEqual(['server.started', 'server.stopped'])
    await app.openServer(dayz.id)
    const restart = app.page.getByRole('button', { name: 'Restart', exact: true })
    await restart.and(app.page.locator('[aria-busy=false]')).waitFor() // the page, too, knows that it is over
    await app.press('Stop')
    await agent.received('server_stop', actions.filter(action => action === 'server_stop').length + 1)
    const powerActions = agent.requests.map(({ action }) => action).filter(action => actions.includes(action))
    expect(powerActions.slice(0, actions.length)).toEqual(actions)
  })
})

test('an operator talks to a game over its remote console', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running' })
  dayz.answerCommand = () => 'Players on server:\n0 in total'
  await app.openServer(dayz.id)
  await app.press('RCon')
  const widthBeside = await app.page.locator('.rcon-console').evaluate(box => innerWidth - box.clientWidth)
  expect(widthBeside, 'beyond the edge would lie its scroll bar').toBe(0)
  await app.fill('RCon console', '玩家')
  const enter = { key: 'Enter', bubbles: true }
  const input = app.field('RCon console')
  await input.dispatchEvent('keydown', { ...enter, isComposing: true }) // it only ends the composition
  await input.dispatchEvent('keyup', enter)
  await send(app, ' players ')
  await app.sees('> players')
  await app.sees('0 in total')
  expect(agent.requestsFor('server_rcon_send')).toEqual([{ server: dayz.id, payload: 'players' }])

  agent.refuse('server_rcon_send', 'rcon-error')
  await send(app, 'restart')
  await app.sees('Error: [rcon-error]')
  dayz.crash('server.exited')
  await app.sees('Server has exited gracefully')
  await app.sees('0 in total') // what was said can still be read

  await app.page.setViewportSize({ width: 1024, height: 700 })
  await app.press('Edit server display name')
  await app.press('Cancel') // dialogs end above the console
})

async function send(app: App, command: string) {
  await app.fill('RCon console', command)
  await app.page.keyboard.press('Enter')
  await expect.poll(() => app.field('RCon console').inputValue()).toBe('')
}

test('an operator names a server, and nothing else about it changes', async ({ app, agent }) => {
  const dayz = agent.addServer({ id: 'dayz-7f3a21' })
  const before = structuredClone(dayz.record)
  await app.openServer(dayz.id)
  await app.press('Edit server display name')
  await app.fill('Display Name', 'Chernarus')
  await app.press('Save')
  await app.sees('Server is now displayed as "Chernarus"')
  expect(withoutName(dayz)).toEqual({
    ...before,
    environment: { ...before.environment, metadata: undefined },
  })

  await app.press('Edit server display name')
  await app.press('Reset to Original')
  await app.sees('Server will now display as "dayz-7f3a21"')
  expect(dayz.record.environment?.metadata).toBe('{}')
})

test('a new name leaves alone what waits for the next stop of the server', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running' })
  const { ports, backups } = dayz.record.process!
  dayz.record.process!.backups = { ...backups, filelist: ['mpmissions'] }
  dayz.record.process!.updateWhileUp = { ports: { game: 2402 }, backups: { interval: 30 } }
  await app.openServer(dayz.id)
  await app.press('Edit server display name')
  await app.fill('Display Name', 'Chernarus')
  await app.press('Save')
  await app.sees('Server is now displayed as "Chernarus"')
  dayz.setState('server.stopped')
  expect(dayz.record.process).toMatchObject({
    ports: { ...ports, game: 2402 },
    backups: { ...backups, filelist: ['mpmissions'], interval: 30 },
  })
})

test('a new name leaves alone what a colleague has changed since the last save, and a save under way', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer()
  await app.openServer(dayz.id, 'Settings')
  await app.field('Auto-Start Server').click()
  await app.page.getByRole('button', { name: 'Save - Unsaved Changes' }).last().click()
  await app.sees('Configuration updated')
  await app.page.getByRole('button', { name: 'Save', exact: true }).click({ trial: true }) // the form is read again
  dayz.record.process!.launch_on_startup = false
  await app.press('Edit server display name')
  await app.fill('Display Name', 'Chernarus')
  await app.page.keyboard.press('Enter')
  await app.sees('Server is now displayed as "Chernarus"')
  expect(dayz.record.process!.launch_on_startup).toBe(false)

  const settings = agent.hold('server_update', { times: 1 })
  await app.fill('Query Port', '2999')
  await app.page.getByRole('button', { name: 'Save - Unsaved Changes' }).last().click()
  await agent.received('server_update', 3)
  await app.openServer(dayz.id, 'Server Events')
  await app.openServer(dayz.id, 'Settings')
  await app.field('Query Port').waitFor()
  await app.press('Edit server display name')
  await app.fill('Display Name', 'Livonia')
  await app.page.keyboard.press('Enter')
  settings.release()
  await app.sees('Server is now displayed as "Livonia"')
  expect(dayz.record.process!.ports!.query).toBe(2999)
  await expect.poll(() => app.field('Query Port').inputValue()).toBe('2999')
})

const withoutName = ({ record }: SimulatedServer) => ({
  ...record,
  environment: { ...record.environment, metadata: undefined },
})

test('a downloaded game build is copied onto the server once it is down', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running' })
  dayz.hasTitleUpdate = true
  await app.openServer(dayz.id)
  await app.sees('Please shut down the server first.')
  await app.page.keyboard.press('Escape')
  await app.missesText('Please shut down the server first.')

  await app.openAgent()
  await app.sees('View Sessions')
  await app.openServer(dayz.id)
  await agent.received('server_title_update', 2)
  await app.press('Stop') // nobody is told again, in front of the button
  await app.sees('Update game')
  const start = agent.hold('server_start')
  void callStore(app, 'actions', 'runServerStart', { agent: AGENT, serverId: dayz.id })
  await app.missesText('Update game')
  start.release()
  await app.sees('Please shut down the server first.') // it runs the old build once more
  await dayz.stop()
  agent.answer(
    'server_title_update',
    { status: undefined, parameters: { can_apply: false } },
    { when: ({ check }) => !check, times: 1 },
  )
  await app.press('Update game')
  await app.press('Yes')
  await app.sees('Game update is not available: The agent gave no reason.')
  await app.press('Update game')
  agent.answer(
    'server_title_update',
    () => {
      dayz.hasTitleUpdate = false
      return { status: undefined, parameters: { can_apply: true } }
    },
    { times: 1 },
  )
  await app.press('Yes')
  await app.sees('Game update started')
  await expect.poll(() => dayz.hasTitleUpdate).toBe(false)
})

test('an operator looks at a server from outside, and at its raw record without secrets', async ({
  app,
  agent,
  outside,
}) => {
  const dayz = agent.addServer({ state: 'server.running' })
  const path = `/api/v1/query/${agent.host.publicAddress}/${dayz.record.process!.ports!.query}`
  outside.replies[`GET ${path}`] = {
    body: { status: 0, result: { name: 'As seen', players: 3, maxPlayers: 60 } },
  }
  await app.openServer(dayz.id)
  await app.press('Operations')
  await app.press('Query DZSALauncher')
  await app.sees('As seen')
  await app.sees('3 / 60')
  const request = outside.requests.find(request => request.path === path)
  expect(request?.headers['user-agent']).toBe('Torvex Velmora Manager')
  await app.press('Close Modal')

  await callStore(app, 'torvex-velmora-manager', 'setDebugModeStatus', true)
  await app.press('Raw Record')
  await app.sees(/"rcon_password": "\*+"/)
  expect(await app.page.getByText('simulated-rcon').count()).toBe(0)
})

test('a lost answer leaves the server on screen', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running', name: 'Chernarus' })
  await app.openServer(dayz.id, 'Files')
  await app.sees('Players:')
  agent.answer('server', {})
  await agent.received('server', agent.requestsFor('server').length + 2)
  await app.sees('Chernarus')
  expect(await app.page.getByRole('tab', { selected: true }).innerText()).toBe('Files')
})

describe('a user with rights for another server', () => {
  test.override('agentOptions', { user: { serverPermissions: { other: ['*'] } } })

  test('sees that this one is closed to them', async ({ app, agent }) => {
    const dayz = agent.addServer()
    await app.openServer(dayz.id)
    await app.sees('You do not have access to this server.')
  })
})

/** A running game that never answers. */
const silent: ServerRecord = { a2s: undefined, internal_state: { rcon_enabled: true, rcon_connected: false } }

test.for([
  [
    'a crash log',
    'profiles/crash_2026-12-31_07-00-12.log',
    Buffer.from(
      `Can't compile "World" script module!\n\nscripts/4_World/zäune.c(12): Undefined variable 'x'\n`,
    ),
    'Script errors (1)',
    "scripts/4_World/zäune.c(12): Undefined variable 'x'",
  ],
  [
    'a dump of its process',
    'profiles/DayZServer_x64_2026-12-31_07-00-12.mdmp',
    Buffer.from(
      'MDMP\x93\xa7\0\0 07:00:11.120 No alive in Münster, exceeded timeout 120 s\0\xff\xfe',
      'latin1',
    ),
    'Engine Freeze (1)',
    'No alive in Münster, exceeded timeout 120 s',
  ],
] as const)(
  'a server that does not come up is explained by %s',
  async ([, file, bytes, cause, line], { app, agent }) => {
    const dayz = agent.addServer({
      state: 'server.running',
      record: silent,
      files: { [file.replace('2026', '2025')]: 'Of an earlier run', [file]: bytes },
    })
    agent.ignore('server_a2s')
    await app.openServer(dayz.id)
    await app.sees('Server unable to start')
    await app.press(cause)
    await app.sees(line)

    dayz.setState('server.stopped')
    await app.missesText('Server unable to start')

    // Its next start counts from the moment when it was seen: the clock of its host is slow.
    dayz.setState('server.running')
    const { internal_state } = silent
    const runtime_since = goTime(new Date(Date.now() - 200_000))
    Object.assign(dayz.record, { internal_state, runtime_since })
    dayz.publishMetrics()
    const warning = app.page.getByText('The server might not be properly starting')
    await app.sees('3 minutes')
    expect(await warning.count()).toBe(0)
    await app.open('/home') // and back while it still comes up
    await app.missesText('3 minutes')
    await app.openServer(dayz.id)
    await app.sees('3 minutes')
    expect(await warning.count()).toBe(0)
  },
)

test('the files of a game that answers are not searched for a crash', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running', record: silent })
  await app.openServer(dayz.id)
  await app.sees('Players:')
  expect(agent.requestsFor('server_filetree')).toEqual([])
})

test('a server that hangs while it stops can be killed, and one that was deleted says so', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer({ state: 'server.stopping' })
  await app.openServer(dayz.id)
  await app.press('Kill')
  await expect.poll(() => dayz.state).toBe('server.stopped')
  await app.sees('Start')

  agent.servers.splice(0)
  await app.sees('This server does not exist or was deleted.')
})
