import { describe } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { newApplication } from '../simulator/agent/applications'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

async function installMySql(app: App) {
  await app.page.getByRole('button', { name: 'Install application' }).first().click()
  await app.press('MySQL v8.0.36 · database')
  await app.press('Next')
  await app.press('Next')
  await app.press('Install')
  await app.sees('Verifying...')
}

test('an operator installs a database server and puts a database on it', async ({ app, agent }) => {
  agent.writesEmptyListsAsNull = true
  await app.openAgent('applications')
  await app.sees('No applications are installed yet.')
  await installMySql(app)
  await app.sees('Application installed successfully')

  await app.press(/^MySQL/)
  await app.press('Start')
  await app.sees('No databases created yet')
  await app.press('Create Database')
  await app.fill('Database name:', 'shop')
  await app.press('OK')
  await app.sees(/"shop" was created/)
  expect(agent.applications[0]!.databases).toContain('shop')
})

test('an installation that the agent takes back has failed', async ({ app, agent }) => {
  await app.openAgent('applications')
  await installMySql(app)
  agent.later(4_000, () => (agent.applications.length = 0))
  await app.sees('The instance was removed from the agent after install completed')
  await app.missesText('Application installed successfully')
})

test('secrets of an application are shown on demand only', async ({ app, agent }) => {
  agent.applications.push(newApplication('files', 'vsftpd', 21))
  await app.openAgent('applications/files')
  await app.sees('localhost:21')
  await app.missesText('simulated-ftp')
  await app.press('Show')
  await app.sees('simulated-ftp')
})

describe('in a plain browser with two agents', () => {
  test.override('mode', 'browser')
  test.override('stored', async ({ agent }, { onCleanup }) => {
    const other = await startAgent()
    onCleanup(() => other.stop())
    const saved = Object.entries({ [AGENT]: agent, other })
    return { agents: saved.map(([name, { url, credentials }]) => ({ name, url, ...credentials })) }
  })

  test('an installation is followed to its end although the other one is opened', async ({ app }) => {
    await app.openAgent('applications')
    await installMySql(app)
    await app.open('/agent/other')
    await app.sees('Download History')
    await app.sees('Application installed successfully')
  })
})
