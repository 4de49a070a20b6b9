import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect } from 'vitest'
import { startAgent } from '../simulator/agent/agent'
import { createUserData } from '../simulator/userData'
import type { Manager } from '../src/main/start'
import { App } from './harness/app'
import { test as base } from './harness/host'
import { AGENT, pageStorage, startStateFor, type StartState } from './harness/startState'
import { callStore } from './harness/stores'

const test = base
  .extend('agent', async ({}, { onCleanup }) => {
    const agent = await startAgent()
    onCleanup(() => agent.stop())
    return agent
  })
  /** Two managers side by side, with the same agent and settings. */
  .extend('openTwo', ({ start, agent }, { onCleanup }) => async (wanted: Partial<StartState> = {}) => {
    const state = startStateFor(agent, wanted)
    const userData = await createUserData(state.agents)
    await writeFile(join(userData.path, 'page-storage.json'), JSON.stringify(pageStorage(state)))
    const managers: Manager[] = []
    onCleanup(async () => {
      await Promise.all(managers.map(manager => manager.stop()))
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
    return [await open(), await open()] as const
  })

test('what one manager decides holds in the one beside it', async ({ agent, openTwo }) => {
  for (const id of ['a', 'b', 'c']) agent.addServer({ id })
  const [first, second] = await openTwo({
    settings: { security: { pin: '271828' }, serverManagement: { enableCustomOrdering: true } },
    localStorage: { [`agent-${AGENT}-sidebar-order`]: '[{"id":"c"},{"id":"a"},{"id":"b"}]' },
  })

  await second.sees('Application Locked')
  await first.page.getByLabel('Enter your 6-digit PIN: 1').focus()
  await first.page.keyboard.type('271828')
  await first.missesText('Application Locked')
  await callStore(first, 'settings', 'removePin')
  await second.missesText('Application Locked')

  const cards = ({ page }: App) => page.locator('article h3')
  for (const app of [first, second]) {
    await app.open('/control-center')
    await expect.poll(() => cards(app).allTextContents()).toEqual(['a', 'b', 'c'])
  }
  await first.within('c').root.getByRole('link', { name: 'c' }).press('Alt+ArrowLeft')
  await expect.poll(() => cards(second).allTextContents()).toEqual(['a', 'c', 'b'])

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

test('a role keeps what a colleague has changed of it meanwhile', async ({ agent, openTwo }) => {
  for (const id of ['a', 'b']) agent.addServer({ id })
  const role = { name: 'moderators', permissions: ['server.view', 'server.stop'], servers: [] as string[] }
  agent.users.roles.push(role)
  const managers = await openTwo()
  const open = async (app: App) => {
    await app.press('moderators')
    return app.within('moderators')
  }
  for (const app of managers) {
    await app.openAgent('users')
    await app.press('Roles')
  }
  const [mine, theirs] = [await open(managers[0]), await open(managers[1])]
  await theirs.press(/^server.stop/)
  await theirs.choose('Restrict role to specific server(s)', 'a')
  await theirs.press('Save')
  await expect.poll(() => role.servers).toEqual(['a'])
  await mine.press(/^server.rcon/)
  await mine.press('Save')
  await expect.poll(() => role.permissions).toEqual(['server.view', 'server.rcon'])
  expect(role.servers).toEqual(['a'])

  await open(managers[0])
  await open(managers[1])
  await theirs.press('Remove: a')
  await theirs.press('Save')
  await expect.poll(() => role.servers).toEqual([])
  await mine.choose('Restrict role to specific server(s)', 'b')
  await mine.press('Save')
  await managers[0].sees(/Somebody else has changed the servers of "moderators"/)
  await mine.sees('Role currently has access to all deployed instances')
  expect(role.servers).toEqual([])
  await managers[0].page.keyboard.press('Escape') // nothing is unsaved
  await managers[0].page.getByRole('dialog').waitFor({ state: 'detached' })

  role.permissions.push('server.delete') // whoever opens the role now must see it
  await open(managers[0])
  await expect.poll(() => mine.field(/^server.delete/).isChecked()).toBe(true)
})

test('webhooks, tasks and firewall rules keep what a colleague has changed of them meanwhile', async ({
  agent,
  openTwo,
}) => {
  for (const id of ['one', 'two', 'three']) agent.addServer({ id })
  agent.webhooks.push({
    id: 1,
    event: 'server.started',
    filter: ['one'],
    filter_type: 'server',
    url: 'https://hooks.example/a',
    retry: true,
    timeout: 60,
    headers: '{"X-Team":"day"}',
    payload: '{"text":"up"}',
  })
  agent.tasks.push({
    task_id: 't',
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
  const managers = await openTwo({
    localStorage: { velmora_manager_feature_flags: '{"firewall_manager_linux":true}' },
  })
  const [first, second] = managers

  for (const app of managers) {
    await app.openAgent('webhooks')
    await app.press('server.started')
  }
  await second.press('Add Header')
  await second.field('Key').last().fill('X-Shift')
  await second.field('Value').last().fill('late')
  await second.choose('Select server to add', 'two')
  await second.press('Update WebHook')
  await second.sees('WebHook updated successfully')
  await first.field('Value').fill('night')
  await first.fill('Payload', '{ "text": "on" }')
  await first.choose('Select server to add', 'three')
  await first.press('Update WebHook')
  await first.sees('WebHook updated successfully')
  expect(JSON.parse(agent.webhooks[0]!.headers!)).toEqual({ 'X-Team': 'night', 'X-Shift': 'late' })
  expect(agent.webhooks[0]!.filter).toEqual(['one', 'two', 'three'])
  expect(await first.field('Value').last().inputValue()).toBe('late')
  expect(await first.field('Payload').inputValue()).toBe('{ "text": "on" }') // as it was typed
  await first.within('server.started').press('Close') // and nothing is unsaved
  await first.page.getByRole('dialog').waitFor({ state: 'detached' })

  for (const app of managers) {
    await app.openAgent('settings')
    await app.press('clean.sh')
  }
  await second.within('clean.sh').press('Enabled')
  await second.press('Save changes')
  await second.sees('Task updated')
  await first.fill(/^Script file/, 'tidy.sh')
  await first.press('Save changes')
  await first.sees('Task updated')
  expect(agent.tasks).toMatchObject([{ file: 'tidy.sh', enabled: false }])

  for (const app of managers) {
    await app.press('Firewall')
    await app.rowWith('Panel').press('Edit')
  }
  await second.choose(/^Action/, 'block')
  await second.press('Save Changes')
  await second.press('Confirm Update')
  await second.sees('Firewall rule updated')
  await first.fill(/^Local port/, '8443')
  await first.press('Save Changes')
  await first.press('Confirm Update')
  await first.sees('Firewall rule updated')
  expect(agent.firewallRules).toMatchObject([{ action: 'block', local_port: '8443' }])
})

test('how an agent is reached keeps what another manager has changed of it meanwhile', async ({
  agent,
  openTwo,
}) => {
  const [first, second] = await openTwo()
  for (const app of [first, second]) {
    await app.rowWith(AGENT).sees('Connected')
    await app.open(`/agents/${AGENT}/update`)
    await app.sees(`Update Agent "${AGENT}"`)
  }
  agent.users.first.password = 'changed'
  await second.fill('Password', 'changed')
  await second.press('Complete')
  await second.sees(`"${AGENT}" updated successfully`)

  await first.fill('Display Name', 'Cologne')
  await first.press('Cancel')
  await first.within('Unsaved Changes').press('Cancel')
  await first.press('Complete')
  await first.sees('"Cologne" updated successfully')
  expect(await first.page.evaluate(() => desktopAPI!.connectionsPersist.read())).toMatchObject([
    { name: AGENT, displayName: 'Cologne', password: 'changed' },
  ])
})
