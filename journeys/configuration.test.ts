import { dayz, reforger } from '../simulator/games'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const unsaved = 'Unsaved Changes — Save'
const leaveQuestion = 'You have unsaved changes. Do you want to leave without saving?'

/** A field of the configuration's form shows its value in the document as soon as it is typed. */
const valueOf = (app: App, label: string) => app.field(label).inputValue()

test('an operator saves a DayZ configuration, and the warning about it goes away', async ({ app, agent }) => {
  const server = agent.addServer({ ...dayz, gameConfig: { ...dayz.gameConfig, passwordAdmin: '' } })
  await app.openServer(server.id, 'Configuration')
  await app.sees(/^Admin password is empty/)
  await app.fill('Server Name', 'Velmora')
  await app.page.keyboard.press('Enter')
  await app.fill('Admin Password', 'geheim')
  await app.page.keyboard.press('Enter') // which nobody could type when joining
  await app.fill('Max Players', '200')
  await app.field('Max Players').blur()
  await app.sees('Must be at most 127') // and can be saved all the same

  await app.press('Save')
  await app.press('Cancel')
  await app.page.keyboard.press('Control+s')
  await app.press('Save Only')
  await app.sees('Configuration saved successfully')
  await app.missesText(/^Admin password is empty/)
  await app.missesText(unsaved)
  expect(agent.requestsFor('server_gameconfig_write')).toEqual([
    {
      server: server.id,
      hotreload: false,
      content: {
        ...dayz.gameConfig,
        hostname: 'Velmora\\n',
        passwordAdmin: 'geheim',
        maxPlayers: 200,
      },
    },
  ])
})

test('the warning also goes for whoever left the form while it was saved', async ({ app, agent }) => {
  const server = agent.addServer({ ...dayz, gameConfig: { ...dayz.gameConfig, passwordAdmin: '' } })
  agent.titles.features.dayz_pc = {}
  await app.openServer(server.id, 'Configuration')
  await app.fill('Admin Password', 'geheim')
  const written = agent.hold('server_gameconfig_write')
  await app.press('Save')
  await agent.received('server_gameconfig_write')
  await app.press('Server Events')
  await app.press('Proceed Anyway')
  await app.sees(/^Admin password is empty/)
  written.release()
  await app.missesText(/^Admin password is empty/)
  await app.sees(`${server.id} · ${AGENT}`) // the message names the server that was left
})

test('a save that lost its answer is no failure, and what is read then counts everywhere', async ({
  app,
  agent,
}) => {
  const server = agent.addServer({ ...dayz, gameConfig: { ...dayz.gameConfig, passwordAdmin: '' } })
  agent.titles.features.dayz_pc = {}
  await app.openServer(server.id, 'Configuration')
  await app.fill('Admin Password', 'geheim')
  agent.loseAnswer('server_gameconfig_write')
  await app.press('Save')
  const notice = app.page.getByRole('alert').filter({ hasText: 'It may have done it all the same.' })
  await notice.getByText('Save Changes').waitFor() // the operator may be elsewhere by then
  await app.missesText(/^Admin password is empty/)
  await app.missesText(unsaved)
  expect(await app.page.getByRole('button', { name: 'Save', exact: true }).isEnabled()).toBe(true)
})

test('a mission is chosen and a deprecated parameter swapped, undone and swapped again', async ({
  app,
  agent,
}) => {
  const files = { ...dayz.files, 'mpmissions/dayzOffline.enoch/init.c': '', 'mpmissions/readme.txt': '' }
  const gameConfig = { ...dayz.gameConfig, disable3rdPerson: 'True' }
  const server = agent.addServer({ ...dayz, files, gameConfig })
  agent.titles.features.dayz_pc = {} // nothing to ask before saving
  await app.openServer(server.id, 'Configuration')
  const mission = app.field('Map / Mission')
  await expect
    .poll(() => mission.locator('option').allTextContents())
    .toEqual(['dayzOffline.chernarusplus', 'dayzOffline.enoch'])
  await app.choose('Map / Mission', 'dayzOffline.enoch')

  const thirdPerson = app.field('Third Person View')
  expect(await thirdPerson.isDisabled()).toBe(true)
  await app.press('Swap to thirdPersonView')
  expect(await valueOf(app, 'Third Person View')).toBe('0')
  expect(await thirdPerson.isDisabled()).toBe(false)
  await app.page.keyboard.press('Control+z')
  await app.press('Undo (Ctrl+Z)')
  await app.sees('Swap to thirdPersonView')
  await app.page.keyboard.press('Control+y')
  await app.press('Redo (Ctrl+Y)')
  await app.choose('Third Person View', 'Vehicles only')

  await app.press('Editor')
  await app.fill('Parameter name', 'motd')
  await app.press('General')
  await app.press('Editor')
  await app.fill('Value', 'Welcome') // for the name that was typed before
  await app.press('General')
  await app.press(unsaved)
  await app.sees('Configuration saved successfully')
  const { disable3rdPerson: _, ...others } = gameConfig
  const chosen = { template: 'dayzOffline.enoch', thirdPersonView: 2 }
  expect(server.gameConfig).toEqual({ ...others, ...chosen, motd: 'Welcome' })
  expect(agent.requestsFor('server_gameconfig_write')[0]).not.toHaveProperty('hotreload')
})

test('numbers count as people write them, with a comma and with points between thousands', async ({
  app,
  agent,
}) => {
  const server = agent.addServer({ ...dayz, gameConfig: { ...dayz.gameConfig, defaultVisibility: 1600 } })
  agent.titles.features.dayz_pc = {} // nothing to ask before saving
  await app.openServer(server.id, 'Configuration')
  const type = async (label: string, text: string) => {
    await app.field(label).selectText()
    await app.page.keyboard.type(text)
  }
  await type('Time Acceleration', '1.234,5')
  await type('Night Time Acceleration', ',5')
  await type('Max Players', '1,00')
  await type('Default Visibility', '4.500')
  await app.press('Save')
  await app.sees('Configuration saved successfully')
  expect(server.gameConfig).toMatchObject({
    serverTimeAcceleration: 1234.5,
    serverNightTimeAcceleration: 0.5,
    maxPlayers: 100,
    defaultVisibility: 4500,
  })
})

test('an emptied number is a number again when it is typed anew, and long ones keep their digits', async ({
  app,
  agent,
}) => {
  const gameConfig = { ...reforger.gameConfig, owner: 76561198000000001n, adminPassword: 'geheim' }
  const server = agent.addServer({ ...reforger, gameConfig })
  await app.openServer(server.id, 'Configuration')
  await app.press('Raw')
  const port = app.field('gameHostRegisterPort')
  await port.fill('')
  await app.page.keyboard.type('2010')
  await app.press('Remove version')
  await app.fill('New key in game', 'rcon')
  await app.page.keyboard.press('Enter')
  await app.fill('rcon', 'on')
  await app.page.keyboard.press('Enter')

  const mods = [{ modId: '5965550F24A0C152', name: 'Where Am I' }] // the agent adds one meanwhile
  Object.assign(server.gameConfig.game as object, { mods })
  await app.press('General')
  expect(await valueOf(app, 'Admin Password')).toBe('simulated-admin')
  await app.press('Swap to game.passwordAdmin')
  await app.missesText('Old Admin Password')
  await app.fill('Max Players', '48')
  await app.press('Save')
  await app.within(/^The list "game.mods" has changed on the server/).press('Yes')
  await app.sees('Configuration saved successfully')
  expect(server.gameConfig).toMatchObject({ gameHostRegisterPort: 2010, owner: 76561198000000001n })
  expect(server.gameConfig).not.toHaveProperty('adminPassword')
  expect(server.gameConfig.game).toMatchObject({ maxPlayers: 48, rcon: 'on', passwordAdmin: 'geheim' })
})

test('an entry far down a long list is edited, and the others are saved as they were', async ({
  app,
  agent,
}) => {
  const owner = 76561198000000001n
  const mods = Array.from({ length: 400 }, (_, place) => ({
    modId: `5${place}`,
    name: `Mod ${place}`,
    owner,
  }))
  const server = agent.addServer({ ...reforger, gameConfig: { game: { mods } } })
  await app.openServer(server.id, 'Configuration')
  await app.press('Raw')
  const entry = (place: number) =>
    app.page.getByRole('button', { name: `${place} {3}` }).locator('xpath=../..')
  await app.page.getByText('name: Mod 300').evaluate(text => text.scrollIntoView())
  await entry(300).getByLabel('name', { exact: true }).fill('Winter')
  await app.page.getByRole('button', { name: 'Add Element' }).focus()
  for (let stop = 0; stop < 2; stop++) await app.page.keyboard.press('Shift+Tab')
  expect(await entry(399).locator(':focus').count()).toBe(1)
  await app.press('Remove 398')
  await app.press('Save')
  await app.sees('Configuration saved successfully')
  const expected = mods.with(300, { ...mods[300]!, name: 'Winter' }).toSpliced(398, 1)
  expect(server.gameConfig).toEqual({ game: { mods: expected } })
})

test('a game without a form shows its file, with a port that only the settings change', async ({
  app,
  agent,
}) => {
  const gameConfig = { ServerName: 'Navezgane', EACEnabled: 'TRUE', steamQueryPort: 26900, MaxPlayers: 8 }
  const server = agent.addServer({ title: 'sdtd', gameConfig })
  await app.openServer(server.id, 'Configuration')
  expect(await app.field('steamQueryPort').isDisabled()).toBe(true)
  await app.press('EACEnabled')
  await app.fill('ServerName', 'Navezgane 2')
  await app.page.keyboard.press('Enter')
  await app.page.keyboard.type('\\nWelcome') // with the escaped line break, the text gets a taller field
  await app.fill('Parameter name', 'ServerVisibility')
  await app.choose('Type', 'Number')
  await app.fill('Value', '2')
  await app.press('Add')
  agent.refuse('server_gameconfig_write', 'disk-full', undefined, { times: 1 })
  await app.press('Save')
  await app.sees('[disk-full]')
  await app.fill('ServerVisibility', '3') // still a number
  await app.press('Remove MaxPlayers')
  await app.fill('Parameter name', 'MaxPlayers')
  await app.fill('Value', 'many')
  await app.page.keyboard.press('Enter')
  await app.fill('Parameter name', 'Region')
  await app.fill('Value', 'Europe')
  await app.press('Save') // takes along what was typed
  await app.sees('Game server configuration updated')
  expect(server.gameConfig).toEqual({
    ServerName: 'Navezgane 2\\nWelcome',
    EACEnabled: 'FALSE',
    steamQueryPort: 26900,
    ServerVisibility: 3,
    MaxPlayers: 'many',
    Region: 'Europe',
  })
})

test.for(['dayz_pc', 'sdtd'])(
  'a configuration of %s that could not be read can not be written',
  async (title, { app, agent }) => {
    const server = agent.addServer({ title, gameConfig: { hostname: 'Velmora' } })
    agent.answer('server_gameconfig_read', { parameters: { content: null } })
    await app.openServer(server.id, 'Configuration')
    await app.sees('Failed to load configuration')
    await app.page.keyboard.press('Control+s')
    expect(await app.page.getByRole('button', { name: 'Save' }).count()).toBe(0)
    agent.answer('server_gameconfig_read', { parameters: { content: server.gameConfig } })
    await app.press('Try again')
    await expect.poll(() => app.page.locator('input').first().inputValue()).toBe('Velmora')
    expect(agent.requestsFor('server_gameconfig_write')).toEqual([])
  },
)

test('whoever leaves unsaved edits is asked, on every way out', async ({ app, agent }) => {
  const server = agent.addServer(dayz)
  await app.openServer(server.id, 'Configuration')
  await app.fill('Server Name', 'Velmora 2')
  await app.press('Server Events')
  await app.sees(leaveQuestion)
  await app.press('Cancel')
  await app.press('Home')
  await app.sees(leaveQuestion)
  await app.press('Cancel')
  expect(await valueOf(app, 'Server Name')).toBe('Velmora 2')

  const question = app.page.waitForEvent('dialog')
  const reload = app.page.reload().catch(() => {})
  await (await question).accept()
  await reload
  await app.openServer(server.id, 'Configuration')
  expect(await valueOf(app, 'Server Name')).toBe('Velmora Chernarus')
  await app.press('Editor')
  await app.fill('Parameter name', 'motd') // nothing of it is in the configuration yet
  await app.press('Home')
  await app.sees(leaveQuestion)
})
