import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { createUserData } from '../simulator/userData'
import type { Manager } from '../src/main/start'
import { App } from './harness/app'
import { test } from './harness/host'
import { AGENT, pageStorage } from './harness/startState'
import { callStore } from './harness/stores'

test('what one manager decides holds in the one beside it', async ({ start, onTestFinished }) => {
  const agent = await startAgent()
  for (const id of ['a', 'b', 'c']) agent.addServer({ id })
  const agents = [{ name: AGENT, url: agent.url, ...agent.credentials, autoConnect: true }]
  const userData = await createUserData(agents)
  const settings = { security: { pin: '271828' }, serverManagement: { enableCustomOrdering: true } }
  const order = { [`agent-${AGENT}-sidebar-order`]: '[{"id":"c"},{"id":"a"},{"id":"b"}]' }
  await writeFile(
    join(userData.path, 'page-storage.json'),
    JSON.stringify(pageStorage({ isSetUp: true, agents, settings, localStorage: order })),
  )
  const managers: Manager[] = []
  onTestFinished(async () => {
    await Promise.all(managers.map(manager => manager.stop()))
    await agent.stop()
    await userData.remove()
  })
  const open = async () => {
    const manager = await start({ userDataDir: userData.path, allowDebugging: true })
    managers.push(manager)
    const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
    return new App(browser.contexts()[0]!.pages()[0]!, () =>
      agent.received('request_agent_health', managers.length),
    )
  }
  const [first, second] = [await open(), await open()]

  await second.sees('Application Locked')
  await first.page.getByLabel('Enter your 6-digit PIN: 1').focus()
  await first.page.keyboard.type('271828')
  await first.missesText('Application Locked')
  await callStore(first, 'settings', 'removePin')
  await second.missesText('Application Locked')

  const servers = ({ page }: App) => page.locator('[data-tour=servers-overview]')
  for (const app of [first, second]) {
    await app.openServer('a')
    await expect.poll(() => servers(app).innerText()).toBe('c\na\nb')
  }
  await servers(first).getByRole('button').nth(1).press('Alt+ArrowUp')
  await expect.poll(() => servers(second).innerText()).toBe('a\nc\nb')
  await servers(second).getByRole('button').nth(2).press('Alt+ArrowUp')
  await expect.poll(() => servers(first).innerText()).toBe('a\nb\nc')
  await agent.received('servers', agent.requestsFor('servers').length + 2) // each has brought its list up to date
  expect([await servers(first).innerText(), await servers(second).innerText()]).toEqual([
    ...['a\nb\nc', 'a\nb\nc'],
  ])

  await first.open('/')
  await first.rowWith(AGENT).press('Menu')
  await first.press('Remove')
  await second.sees(`Agent "${AGENT}" removed`)
  await second.sees('Connect Agent') // nothing was left to do on the server's own screen
})
