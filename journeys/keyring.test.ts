import { describe } from 'vitest'
import { AGENT, type StartState } from './harness/startState'
import { expect, test as base } from './harness/test'

const LOCKED = "The system's keyring is locked or missing, so the password can't be read."

/** Two agents whose passwords lie encrypted, as the host stores them. */
const test = base
  .extend('storedPassword', async ({ keyring, agent }) => {
    keyring.isLocked = false // as an earlier test may have left it
    const encrypted = await keyring.encrypt(agent.credentials.password)
    return encrypted.toString('base64')
  })
  .extend('stored', ({ keyring, agent, storedPassword }): Partial<StartState> => {
    keyring.isLocked = true
    const entry = { url: agent.url, username: agent.credentials.username, autoConnect: true }
    const password = { password: storedPassword, isPasswordEncrypted: true }
    return { agents: [AGENT, 'second'].map(name => ({ name, ...entry, ...password })) }
  })

test('a locked keyring is named, and asked again for all agents at once', async ({ app, agent }) => {
  app.expectError(/missing passwords|PASSWORD INTEGRITY|not be able to connect/)
  for (const name of [AGENT, 'second']) await app.rowWith(name).sees(LOCKED)
  expect(agent.sessions.size).toBe(0)

  await app.rowWith('second').press('Re-connect')
  for (const name of [AGENT, 'second']) await app.rowWith(name).sees('Connected')
})

describe('when the keyring has lost the key', () => {
  test.override('storedPassword', Buffer.alloc(60).toString('base64'))

  test('the agent asks for its password, and an export lacks that of the other one', async ({
    app,
    agent,
  }) => {
    app.expectError(/missing passwords|PASSWORD INTEGRITY|not be able to connect/)
    await app.rowWith(AGENT).press('Re-connect')
    await app.rowWith(AGENT).press('Enter password')
    await app.fill('Password', agent.credentials.password)
    await app.press('Complete')
    await app.rowWith(AGENT).sees('Connected')
    await app.rowWith('second').sees("The password is missing or can't be decrypted any more.")

    await app.open('/settings')
    await app.press('Import/Export')
    await app.press('Export Agents')
    await app.sees(/exported 2 agent\(s\)\. 1 of them without a password/)
  })
})

describe('without a keyring', () => {
  test.override('stored', ({ keyring }) => {
    keyring.isLocked = true
    return {}
  })

  test('the operator hears once that passwords lie unencrypted', async ({ app }) => {
    await app.sees('Passwords are stored unencrypted')
    await app.page.reload()
    await app.rowWith(AGENT).sees('Connected')
    await app.page.evaluate(async () => {
      const { read, write } = desktopAPI!.connectionsPersist
      await write(await read())
    })
    await app.missesText('Passwords are stored unencrypted')
  })
})
