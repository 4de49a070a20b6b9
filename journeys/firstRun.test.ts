import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { describe } from 'vitest'
import type { App } from './harness/app'
import { expect, test } from './harness/test'

const savedAgents = (app: App) => app.page.evaluate(() => desktopAPI!.connectionsPersist.read())

test.override('stored', { isSetUp: false, agents: [] })

test('a newcomer chooses a region and connects the first agent, after some wrong tries', async ({
  app,
  agent,
  onTestFinished,
}) => {
  const website = createServer((_, response) => response.end('{"site": "no agent"}'))
  await new Promise<void>(done => website.listen(0, '127.0.0.1', done))
  onTestFinished(() => void website.close())

  await app.press('Get Started →')
  await app.sees('Default')
  await app.press(/^World/)
  await app.press('Confirm and Continue')
  await app.press('Go to Home')
  await app.within('Welcome to Velmora Manager').press('Connect Agent')

  const { username, password } = agent.credentials
  await app.fill('Label', 'Köln game host')
  await app.fill('Host', '127.0.0.1')
  await app.fill('Username', username)
  await app.fill('Password', 'two words')
  await app.fill('Port', '9')
  await app.press('Cancel')
  await app.within('Unsaved Changes').press('Cancel')
  await app.press('Complete')
  await app.sees('The password can contain letters')
  expect(agent.visits).toEqual([])

  await app.fill('Password', 'wrong')
  const complete = app.page.getByRole('button', { name: 'Complete' })
  await complete.press('Enter')
  await app.sees('Verify the port used by your Agent is whitelisted in your firewall')
  await expect.poll(() => complete.evaluate(button => button === document.activeElement)).toBe(true)
  await app.fill('Port', String((website.address() as AddressInfo).port))
  await app.press('Complete')
  await app.missesText('Processing...')
  await app.fill('Port', String(agent.port))
  await app.press('Complete')
  await app.sees('Your credentials have been rejected by the Agent.')
  agent.blocksSignIn = true
  await app.press('Complete')
  await app.sees('Too many failed sign-in attempts. Wait and try again.')
  agent.blocksSignIn = false
  expect(await savedAgents(app)).toEqual([])
  expect(agent.requests).toEqual([])

  await app.fill('Password', password)
  await app.press('Auto-Connect on Startup')
  await app.press('Complete')
  await app.sees('"Kln-game-host" added successfully')
  await app.rowWith('Kln-game-host').sees('Connected')
  expect(await savedAgents(app)).toEqual([
    {
      name: 'Kln-game-host',
      displayName: 'Kln-game-host',
      url: agent.url,
      username,
      password,
      hierarchy: 0,
      autoConnect: false,
    },
  ])

  await app.press('Settings')
  await app.sees('Appearance Settings')
  await app.missesText('You have unsaved changes')
})

describe('without the host', () => {
  test.override('mode', 'browser')

  test('the region follows the country, and hosts behind the gateway are refused', async ({
    app,
    outside,
  }) => {
    await app.sees('Get Started →')
    outside.replies['GET /'] = { body: { country: 'RU' } }
    await app.sees('Get Started →')
    await app.page.reload()
    await app.press('Get Started →')
    await app.sees('Auto-detected')
    await app.missesText('Default')
    await app.press('Confirm and Continue')
    await app.sees('Russia')
    await app.press('Go to Home')

    await app.within('Welcome to Velmora Manager').press('Connect Agent')
    await app.fill('Host', 'fd00::1')
    await app.sees('cannot reach a local address')
    expect(await app.page.getByRole('button', { name: 'Complete' }).isDisabled()).toBe(true)

    // As in a page that came over plain HTTP from another computer.
    await app.page.evaluate(() => Object.defineProperty(crypto, 'subtle', { value: undefined }))
    for (const [field, value] of Object.entries({
      Host: 'a.example',
      Port: '1',
      Username: 'op',
      Password: 'x',
    }))
      await app.fill(field, value)
    await app.press('Complete')
    await app.sees('Agents can only be saved when the manager is opened over HTTPS or on this computer.')
  })
})
