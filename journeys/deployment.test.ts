import { describe } from 'vitest'
import { textFromBase64 } from '@/core/values/base64'
import { reforger } from '../simulator/games'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

const ID = 'Enter Server ID (4-24 characters)'

test('an operator gets from an empty host to a running DayZ server', async ({ app, agent }) => {
  agent.titles.installed.length = 0
  await app.openAgent('server/deploy')
  await app.press('DayZ, PC')
  await app.fill(ID, 'chernarus-1')
  await app.sees('Server is ready to deploy')

  // The agent hasn't judged the new id yet.
  const judgement = agent.hold('servers')
  await app.fill(ID, 'chernarus-2')
  const deploy = app.page.locator('main').getByRole('button', { name: 'Deploy Server' })
  expect(await deploy.isDisabled()).toBe(true)
  judgement.release()
  agent.pace.workMs = 1_200
  await deploy.click()

  await app.sees('Downloading game title...')
  await agent.restart() // it may forget what it was downloading
  agent.pace.workMs = 50
  await app.page.getByText('"chernarus-2" deployed').first().waitFor({ timeout: 45_000 })
  await app.press('Start')
  const server = agent.server('chernarus-2')
  await expect.poll(() => server.state).toBe('server.running')
  expect(server.gameConfig).toMatchObject({ logFile: 'server_console.log', maxPlayers: 60 })
  expect(server.record.process).toMatchObject({
    ports: { game: 2302, query: 2303, rcon: 2305 },
    launch_params: ['-dologs', '-adminlog'],
    try_interactive_execution: true,
  })
})

describe('without the right to list servers', () => {
  test.override('agentOptions', {
    user: { permissions: ['server.deploy', 'server.view', 'server.update'] },
  })

  test('an operator deploys one, and the agent judges its id', async ({ app, agent }) => {
    agent.addServer({ id: 'taken' })
    await app.openAgent('server/deploy')
    await app.press('Rust, PC')
    const deploy = app.page.locator('main').getByRole('button', { name: 'Deploy Server' })
    await app.fill(ID, 'taken')
    await app.sees('Server is ready to deploy')
    await deploy.click()
    await app.sees(/Failed to create deployment: .*taken/)
    await app.fill(ID, 'weekly')
    await deploy.click()
    await app.sees('"weekly" deployed')
    expect(agent.server('weekly').record.process?.ports?.game).toBeGreaterThan(0)
  })
})

test('a refused step fails the run with the words of the agent', async ({ app, agent }) => {
  agent.refuse('server_update', 'config-error', 'The disk is full')
  await app.openAgent('server/deploy')
  await app.press('Rust, PC')
  await app.fill(ID, 'weekly')
  await app.sees('Server is ready to deploy')
  await app.page.locator('main').getByRole('button', { name: 'Deploy Server' }).click()
  await app.sees('[config-error] The disk is full')
  await app.sees('The server was created, but lacks its first settings.')
  await app.sees('Server with id "weekly" already exists')
})

test('ports that a colleague takes in the meantime are found before a server gets them', async ({
  app,
  agent,
}) => {
  agent.titles.installed.length = 0
  await app.openAgent('server/deploy')
  await app.press('Rust, PC')
  await app.fill(ID, 'weekly')
  await app.sees('Server is ready to deploy')
  const deploy = app.page.locator('main').getByRole('button', { name: 'Deploy Server' })
  const game = Number(await app.field('Game Port').inputValue())
  agent.addServer({ record: { process: { ports: { game } } } })
  await deploy.click()
  await app.sees(`Port ${game} is already occupied`)
  expect(agent.requestsFor('request_title_manifest')).toEqual([])

  await app.fill('Game Port', '29000')
  await app.sees('Server is ready to deploy')
  agent.pace.workMs = 1_200
  await deploy.click()
  await app.sees('Downloading game title...')
  agent.addServer({ record: { process: { ports: { game: 29_000 } } } })
  await app.sees('Failed to create deployment: Port 29000 is already occupied')
  expect(agent.requestsFor('server_deploy')).toEqual([])

  await app.press('Ignore Warning')
  await deploy.click()
  await app.sees('"weekly" deployed')
})

/** Fills in a server with the id, as far as the choice of a template. */
async function openTemplate(app: App, id: string, game = 'DayZ, PC') {
  await app.openAgent('server/deploy')
  await app.press(game)
  await app.fill(ID, id)
  await app.sees('Server is ready to deploy')
  await app.press('Deploy from template')
}

test('an operator works elsewhere during a deployment, and finds a code for its missing mods', async ({
  app,
  agent,
}) => {
  agent.mods.add(111, { name: 'CF' })
  const mods = [
    { mod_id: 'local', folder: '@Ours', level: 2 },
    { mod_id: '222', folder: '@Gone', level: 1 },
    { mod_id: 111, folder: '@CF', level: 0 },
  ]
  agent.addServer({ id: 'model', record: { mods, environment: { priorityServer: 'vip' } } })
  await openTemplate(app, 'copy-1')
  await app.choose('Template Configuration', 'model')
  await app.press('Confirm')
  await app.sees('Template configuration is ready')
  const creation = agent.hold('server_deploy')
  await app.press('Deploy server from template')
  await app.sees('Creating server instance...')
  await app.press('game-host') // the header's menu opens above the progress
  await app.page.getByText('No other agents available').click()
  await app.openServer('model')
  await app.press('Start')
  await expect.poll(() => agent.server('model').state).toBe('server.running')
  creation.release()
  await app.sees('"copy-1" restored from template')
  expect(app.page.url()).toMatch(/server\/model$/)

  await app.press('Deploy Server')
  await app.sees('1 of 3 mods installed successfully.')
  await app.sees('Local mods are not copied')
  const code = JSON.parse(textFromBase64(await app.field('Recovery code').inputValue()))
  expect(code.mods).toEqual([{ mod_id: '222', title: '@Gone', folder: '@Gone', level: 1, server_mod: false }])
  await app.page.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
  const { record } = agent.server('copy-1')
  expect(record.mods).toMatchObject([{ mod_id: 111 }])
  expect(record.environment).toMatchObject({ priorityServer: 'vip' })
})

test('a Reforger server runs in its own folder, as its template was last saved, and its mods are named', async ({
  app,
  agent,
}) => {
  const model = agent.addServer({ ...reforger, id: 'everon', state: 'server.running' })
  const folder = (id: string) => `C:\\velmora\\deployments\\${id}`
  const paramsFor = (id: string) => ['-config', `${folder(id)}\\config.json`, `-profile=${folder(id)}`]
  model.record.process!.updateWhileUp = { ip: '10.0.0.2', launch_params: paramsFor('everon') }
  await openTemplate(app, 'everon-2', 'ArmA Reforger, PC')
  await app.choose('Template Configuration', 'everon')
  await app.press('Confirm')
  await app.press('Deploy server from template')
  await app.sees('0 of 1 mods installed successfully.')
  await app.sees('Mods of the ArmA Platform are not copied')
  await app.sees('Capture & Hold')
  expect(agent.server('everon-2').record.process).toMatchObject({
    ip: '10.0.0.2',
    launch_params: paramsFor('everon-2'),
  })
})

test('a template that fails takes no server away that somebody has started meanwhile', async ({
  app,
  agent,
}) => {
  agent.addServer({ id: 'source', title: 'dayz_pc' })
  await openTemplate(app, 'early')
  await app.choose('Template Configuration', 'source')
  await app.press('Confirm')
  const isStarted = () => (agent.server('early').record.state = 'server.running')
  agent.refuse('server_update', 'server-running', '', { when: () => !!isStarted() })
  await app.press('Deploy server from template')
  await app.sees('"early" template restore failed')
  await app.sees(/The server was created, but lacks its first settings/)
  expect(agent.requestsFor('server_remove')).toEqual([])
})

test('a dravel.cfg brings its settings, and its mods one after another', async ({ app, agent, outside }) => {
  const catalogue = [
    { id: 111, title: 'CF', v: '1' },
    { id: 222, title: 'Tents', v: '1' },
  ]
  outside.replies['GET /workshop/dayz.json'] = { body: catalogue }
  agent.refuse('download_mod', 'steam-error', 'No such item', { when: ({ entity_id }) => entity_id === 222 })
  agent.mods.add(111, { isDownloaded: false })

  await openTemplate(app, 'moved')
  await app.page.evaluate(() => exfunctions.requestModList('dayz', false))
  await app.press('dravel.cfg')
  const config = {
    debug: {},
    general: { logrotate: true, keep_logs: 3 },
    backup: { startup: true },
    server: {},
    process: { affinity: { enabled: true, mask: 3 } },
    torvex: { service_id: 'vip' },
    mods: [
      { file_id: '222', directory: '@Tents' },
      { file_id: 111, directory: '@CF', server_side: true },
    ],
  }
  await app.fill('Template Configuration', JSON.stringify(config))
  await app.press('Confirm')
  agent.refuse('server_deploy', 'expired', '', { times: 1 }) // as without an answer in time
  await app.press('Deploy server from template')
  await app.sees('"moved" template restore failed')
  await app.missesText('Server creation delayed')
  await app.press('Deploy server from template')
  await app.sees('1 of 2 mods installed successfully.')
  await app.sees('[steam-error] No such item')
  const { record } = agent.server('moved')
  expect(record.process).toMatchObject({ affinity_mask: 3, launch_params: ['-dologs', '-adminlog'] })
  expect(record.mods).toMatchObject([{ mod_id: 111, server_mod: true }])
  await app.page.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
  await app.page.waitForURL(/server\/moved$/)
})

describe.each([
  ['1.1.56', ['2302', '2303', '2306']],
  ['1.1.55', ['2304', '2305', '2307']],
])('an agent of %s', (version, ports) => {
  test.override({ agentOptions: { version } })

  test('has its own ports for Arma 3', async ({ app }) => {
    await app.openAgent('server/deploy')
    await app.press('Arma 3')
    await app.fill(ID, 'altis')
    await app.sees('Server is ready to deploy')
    const fields = ['Game Port', 'Query Port', 'RCon Port'].map(name => app.field(name))
    expect(await Promise.all(fields.map(field => field.inputValue()))).toEqual(ports)
    expect(await fields[1]!.isDisabled()).toBe(version === '1.1.56')
  })
})
