import { describe } from 'vitest'
import type { SimulatedAgent } from '../simulator/agent/agent'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const widgets = (app: App) => app.page.locator('[draggable]')
const widget = (app: App, title: string) =>
  widgets(app).filter({ has: app.page.getByRole('region', { name: title }) })
const titles = (app: App) => widgets(app).getByRole('heading').allInnerTexts()

/** Starts the page anew and comes back to the dashboard. */
async function restart(app: App, agent: SimulatedAgent) {
  agent.requests.length = 0
  await app.page.reload()
  await app.openAgent()
}

/** Draws the grip of a widget to the side, by so many columns of the grid. */
async function widen(app: App, title: string, columns: number) {
  const cell = widget(app, title)
  await cell.hover()
  const grip = (await cell.getByTitle('Drag to resize').boundingBox())!
  const columnWidth = (await cell.evaluate(element => element.parentElement!.clientWidth)) / 4
  const [x, y] = [grip.x + grip.width / 2, grip.y + grip.height / 2]
  await app.page.mouse.move(x, y)
  await app.page.mouse.down()
  await app.page.mouse.move(x + columns * columnWidth, y, { steps: 4 })
  await app.page.mouse.up()
}

test('an operator arranges the widgets of a host and finds them so after a restart', async ({
  app,
  agent,
}) => {
  await app.openAgent()
  await app.sees('Used:')
  expect((await titles(app)).slice(1)).toEqual([
    ...['Users', 'CPU', 'Memory', 'Disk', 'Network', 'Disk I/O', 'System Metrics'],
  ])

  await widen(app, 'CPU', 1)
  await app.sees('Processing Power')
  await widget(app, 'Disk I/O').dragTo(widget(app, 'Memory'))
  await app.press('Customize')
  await app.within('Dashboard Settings').rowWith('Network I/O').press('Visible')

  const arranged = ['Users', 'CPU Usage', 'Disk I/O', 'Memory', 'Disk', 'System Metrics']
  await expect.poll(async () => (await titles(app)).slice(1)).toEqual(arranged)
  await restart(app, agent)
  await expect.poll(async () => (await titles(app)).slice(1)).toEqual(arranged)

  await app.press('Customize')
  await app.press('Reset to Default')
  await expect.poll(async () => (await titles(app)).at(-1)).toBe('Disk I/O')
  expect((await titles(app)).slice(2, 4)).toEqual(['CPU', 'Memory'])
})

test('the figures of a host follow its answers while it pushes none', async ({ app, agent }) => {
  agent.ignore('agent_metrics', { times: 1 })
  await app.openAgent()
  await app.within('Memory').sees('42.0%')
  Object.assign(agent.host.used, { memory: agent.host.memoryBytes / 2, disk: agent.host.diskBytes / 2 })
  await app.within('Memory').sees('50.0%')
  await app.within('Disk').sees('Used: 500 GB')
  await agent.received('agent_metrics', 2) // the agent was too slow the first time
  await app.within('System Metrics').sees('No metrics data available')
})

test('a host whose figures hang is connected all the same, and shows them once they come', async ({
  app,
  agent,
}) => {
  await app.rowWith(AGENT).sees('Connected') // the page before the reload asks nothing more
  const questions = ['request_system_info', 'request_agent_health']
  for (const question of questions) agent.ignore(question)
  agent.requests.length = 0
  await app.page.clock.install()
  await app.page.reload()
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) await app.page.clock.runFor(1_000)
  }
  for (const [place, question] of questions.entries()) {
    await agent.received(question)
    // Only until the manager asks whether the agent answers at all: that answer takes real time.
    while (agent.requestsFor('whoami').length < place + 2) await pass(1)
  }
  await app.rowWith(AGENT).sees('Connected')
  await pass(30)
  await app.openAgent()
  for (const title of ['CPU', 'Memory', 'System Info']) await app.within(title).sees(/^Loading/)
  agent.stopTricks()
  await pass(30)
  await app.within('Memory').sees('42.0%')
  await app.within('System Info').sees('64 GB')
})

test('a drag that begins in a dialog moves no widget', async ({ app }) => {
  await app.openAgent()
  await app.press('View Sessions')
  const before = await titles(app)
  await app.within('Active User Sessions').sees('root')
  await app.page.getByRole('dialog').getByText('root').hover()
  await app.page.mouse.down()
  await app.page.mouse.move(200, 700, { steps: 5 })
  await app.page.mouse.up()
  expect(await titles(app)).toEqual(before)
})

test('root runs a command on the host and sees how it ended', async ({ app, agent }) => {
  await app.openAgent()
  await app.sees('View Sessions')
  await app.page.keyboard.press('Control+Backquote')
  const shell = app.within('System shell')

  await app.page.keyboard.type('ip -brief addr show\n')
  await shell.sees('eth0 UP 10.0.0.5/24')
  await app.page.keyboard.type('ipconfig\n')
  await shell.sees('ipconfig: not found')
  await shell.sees('exit: 127')
  expect(agent.requestsFor('system_command').at(-1)).toEqual({
    executor: 'bash',
    single_line_command: 'ipconfig',
  })

  agent.refuse('system_command', 'shell-disabled', 'The agent runs no commands')
  await app.page.keyboard.type('uptime\n')
  await shell.sees('ERROR')
  await shell.sees('[shell-disabled] The agent runs no commands')
  await app.page.keyboard.press('Escape')
  await app.missesText('ipconfig: not found')
})

test('root asks the host for name servers and addresses', async ({ app, agent }) => {
  await app.openAgent()
  await app.press('Tools')
  await app.press('DNS')
  const dns = app.within('DNS tools')
  await dns.sees('2001:db8::53')
  agent.refuse('dns_config', 'dns-busy', '', { times: 1 })
  await dns.press('Refresh')
  await app.sees(/^Could not refresh .*dns-busy/)
  await dns.sees('2001:db8::53')
  await dns.fill('Hostname', ' game.example.net ')
  await dns.choose('Type', 'CNAME')
  await dns.press('Resolve')
  await dns.sees('www.game.example.net')
  expect(agent.requestsFor('dns_resolve')).toEqual([{ hostname: 'game.example.net', type: 'CNAME' }])
  await dns.fill('Hostname', 'nowhere')
  await dns.press('Resolve')
  await dns.sees('dns-error')
  await dns.press('Close')

  await app.press('Tools')
  await app.press('DNS')
  expect(await dns.field('Hostname').inputValue()).toBe('')
})

test('an operator comes from the header to all downloads, also twice, and filters them', async ({
  app,
  agent,
}) => {
  for (let minute = 0; minute < 18; minute++) {
    const status = minute % 6 ? 'download.completed' : 'download.failed'
    const details = { type: 'title', entity_id: 'dayz_pc', downloader_type: 'steam' }
    agent.downloads.log.push({ status, date: 1_790_000_000 - minute * 60, details })
  }
  await app.openAgent()
  const comeFromHeader = async () => {
    await app.press('No active downloads')
    await app.press('History')
    await app.press('View full download history')
    await app.sees('Showing 1 to 15 of 18 results')
  }
  await comeFromHeader()
  await app.press('Overview')
  await comeFromHeader()

  await app.press(/Next/)
  await app.sees('Showing 16 to 18 of 18 results')
  await app.press('Filter')
  await app.press('download.failed')
  await app.press('Apply')
  await app.sees('Showing 1 to 3 of 3 results')
})

describe('with debug mode on', () => {
  test.override('stored', { settings: { advanced: { debugMode: true } } })

  test('an operator pages through the event log and filters it', async ({ app, agent }) => {
    for (let id = 50; id > 0; id--) {
      const level = id % 10 === 0 ? 'ERROR' : 'INFO'
      agent.events.push({ id, level, message: `Event ${id}.`, source: id > 25 ? 'auth' : 'host' })
    }
    const lastAsked = () => agent.requestsFor('query_agent_events').at(-1)
    await app.openAgent()
    agent.refuse('query_agent_events', 'expired', '', { times: 1 })
    await app.press('Event Log')
    await app.sees(/did not answer in time/) // and is asked again
    await app.sees('Showing 20 events on page 1 (50 total)')
    await app.missesText(/did not answer in time/)

    const held = agent.hold('query_agent_events', { times: 1 })
    await app.press(/Next/)
    await expect.poll(() => app.page.getByRole('button', { name: /Next/ }).isDisabled()).toBe(true)
    held.release()
    await app.sees('Event 30.')
    await app.press(/Next/)
    await app.sees('Showing 10 events on page 3 (50 total)')
    await app.press(/Previous/)
    await app.sees('Showing 20 events on page 2 (50 total)')
    expect(lastAsked()).toEqual({ count: 20, from: '20' })
    await app.press(/Previous/)
    await app.sees('Event 50.')
    expect(lastAsked()).toEqual({ count: 20 })

    await app.press('Error')
    await app.choose('Page size', '10')
    await app.sees('Showing 10 events on page 1 (50 total)') // what is ticked waits for "Apply"
    await app.fill('Source', ' host ')
    await app.press('Apply')
    await app.sees('Showing 2 events on page 1 (2 total)')
    expect(lastAsked()).toEqual({ count: 10, level: ['ERROR'], source: 'host' })

    agent.refuse('query_agent_events', 'database-error')
    await app.press('Clear')
    await app.sees('Could not load agent events.')
  })
})

describe('on a Windows host', () => {
  test.override('agentOptions', { os: 'windows' })

  test('root hears of a slow power plan until it is understood', async ({ app, agent }) => {
    agent.host.commands['powercfg /L'] =
      'Power Scheme GUID: 381b4222-f694-41f0-9685-ff5bb260df2e  (Balanced) *\r\n'
    await app.openAgent()
    await app.sees('Balanced (381b4222-f694-41f0-9685-ff5bb260df2e)')
    expect(await titles(app)).not.toContain('Disk I/O')
    await app.press('I understand')
    await restart(app, agent)
    await agent.received('system_command')
    await app.sees('Used:')
    await app.missesText('Balanced')
  })
})

describe('with a damaged layout and without rights', () => {
  test.override('agentOptions', {
    user: { name: 'guest', permissions: ['agent.system_info', 'agent.request_health'] },
  })
  test.override('stored', {
    localStorage: {
      'agent-game-host-dashboard-component-order': '[null, {"id":"disk-usage"}, {"id":"gone"}]',
      'agent-game-host-dashboard-component-sizes': '{"cpu-usage"',
      'agent-game-host-dashboard-component-visibility': '[]',
    },
  })

  test('the dashboard opens with what can be read and what the user may see', async ({ app }) => {
    await app.openAgent()
    await app.sees('Used:')
    const [first, , ...others] = await titles(app)
    expect([first, ...others]).toEqual(['Disk', 'CPU', 'Memory', 'Network', 'Disk I/O', 'System Metrics'])
    await app.missesText('Tools')
  })
})

describe('for a user who may only read the audit log', () => {
  test.override('agentOptions', {
    version: '1.1.55',
    user: { name: 'auditor', permissions: ['users.audit'] },
  })

  test('every screen says what is refused, and the log is offered', async ({ app, agent }) => {
    agent.refuse('agent_metrics', 'metrics-disabled')
    await app.openAgent()
    for (const title of ['CPU', 'Memory', 'Disk', 'Network', 'System Info'])
      await app.within(title).sees('Permission denied')
    for (const text of ['Failed to load metrics', /metrics-disabled/])
      await app.within('System Metrics').sees(text)
    await app.press(AGENT)
    await app.sees('v1.1.55 / User: auditor')
    await app.openAgent('settings')
    await app.sees('Permission denied')
    for (const button of ['Try again', 'Create task']) await app.missesText(button)
    await app.press('Users')
    await app.sees('Audit Log')
  })
})
