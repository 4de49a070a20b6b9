import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { describe, onTestFinished } from 'vitest'
import { readCertificate } from '../simulator/certificates/readCertificate'
import { expect, test } from './harness/test'

const HOOK = '/api/webhooks/1/secret'

test('a newcomer has a message sent to Discord', async ({ app, agent, outside }) => {
  const dayz = agent.addServer({ id: 'dayz-1' })
  const address = `https://discord.com${HOOK}` // a stand-in answers
  outside.replies[`POST ${HOOK}`] = { status: 204, body: '' }

  await app.openAgent('webhooks')
  await app.press('Create new WebHook')
  await app.press(/^Quick Setup/)
  await app.press('Next')
  await app.press(/^Discord WebHook/)
  await app.press('Next')
  await app.page.keyboard.type('https://elsewhere.example/x') // the step's field has the focus
  await app.sees("This doesn't appear to be a Discord webhook URL")
  await app.fill('Discord WebHook URL', address)
  await app.sees('Discord webhook is valid (Channel: alerts)')
  await app.press('Next')
  await app.press(/^Server Stopped/)
  await app.press('Next')
  await app.sees(`Server ${dayz.id} has stopped`.replace('dayz-1', '**dayz-1**'))
  await app.choose('Select server to add', 'dayz-1')

  await app.press('Test WebHook')
  await app.sees('Test webhook sent. Status: 204')
  const sent = JSON.parse(outside.requests.find(({ method }) => method === 'POST')!.body)
  expect(sent.embeds[0].fields[0]).toEqual({ name: 'Server ID', value: 'dayz-1', inline: true })

  agent.refuse('create_webhook', 'webhook-error', 'Too many hooks', { times: 1 })
  await app.press('Create WebHook')
  await app.sees('Too many hooks')
  await app.press('Create WebHook')
  await app.sees('WebHook created')
  expect(agent.webhooks).toMatchObject([
    {
      url: address,
      event: 'server.stopped',
      category: 'server',
      filter: ['dayz-1'],
      filter_type: 'server',
      headers: '{"Content-Type":"application/json"}',
      retry: true,
      timeout: 60,
    },
  ])
  expect(JSON.parse(agent.webhooks[0]!.payload!).embeds[0]).toMatchObject({
    color: 15158332,
    timestamp: '{{date_iso}}',
  })
  await app.rowWith('server.stopped').sees('Valid JSON')
})

test('an expert sends a template with bare placeholders, and changes it later', async ({ app, agent }) => {
  await app.openAgent('webhooks')
  await app.press('Create new WebHook')
  await app.press(/^Advanced Setup/)
  await app.press('Use Advanced Mode')
  const template = '{"count": {{date}}, "text": "a\\nb"}'
  await app.fill('URL', 'https://hooks:hunter2@hooks.example/a')
  await app.choose('Event', 'server.started')
  await app.fill('Payload', template)
  await app.sees('Valid text payload')
  await app.press('Test WebHook')
  const reason = app.page.getByRole('alert').filter({ hasText: 'a URL that includes credentials' })
  expect(await reason.innerText()).not.toContain('hunter2')
  await app.fill('URL', 'https://hooks.example/a')
  await app.choose('Event', 'All events (*)')
  await app.missesText('Valid text payload')
  await app.choose('Event', 'mod.updated')
  await app.press('Add Header')
  await app.field('Key').last().fill('X-Team') // the first row came with all events
  await app.field('Value').last().fill('night-shift')
  await app.fill('Timeout (s)', '')
  expect(await app.page.getByRole('button', { name: 'Create', exact: true }).isDisabled()).toBe(true)
  await app.fill('Timeout (s)', '15')
  await app.press('Create')
  await app.sees('WebHook created')
  const created = { payload: template, category: 'title', filter: [], timeout: 15 }
  expect(agent.webhooks).toMatchObject([
    { ...created, headers: expect.stringContaining('"X-Team":"night-shift"') },
  ])

  const host = (await app.page.getByText('hooks.example', { exact: true }).boundingBox())!
  await app.page.mouse.move(host.x + 2, host.y + 9)
  await app.page.mouse.down()
  await app.page.mouse.move(host.x + host.width - 2, host.y + 9)
  await app.page.mouse.up()
  expect(await app.page.evaluate(() => `${getSelection()}`)).toContain('example')
  await app.press('mod.updated') // is still within reach: marking text opened nothing
  expect(await app.field('Payload').inputValue()).toBe(template)
  await app.press('Automatic Retry')
  await app.press('Update WebHook')
  await app.sees('WebHook updated successfully')
  expect(agent.webhooks).toMatchObject([{ ...created, retry: false, event: 'mod.updated' }])
  expect(Object.keys(agent.requestsFor('update_webhook')[0]!)).not.toContain('event')

  await app.within('mod.updated').press('Close')
  await app.press('Actions: mod.updated')
  await app.press('Delete')
  await app.sees('WebHook deleted')
  await app.sees('Getting Started with WebHooks')
  expect(agent.webhooks).toEqual([])
})

test('a message that Discord would refuse is neither sent nor saved', async ({ app, agent, outside }) => {
  const url = outside.pageAddresses().discord + HOOK
  const message = '{"components":[{"type":10,"content":"Up"}]}'
  agent.webhooks.push({
    id: 3,
    url,
    event: 'server.started',
    category: 'server',
    payload: message,
    timeout: 60,
  })
  await app.openAgent('webhooks')
  await app.rowWith('server.started').sees('Invalid JSON')
  await app.press('server.started')
  await app.sees('Text Display, Container, and other Components V2 types require flags 32768')
  const update = app.page.getByRole('button', { name: 'Update WebHook' })
  expect(await update.isDisabled()).toBe(true)

  await app.fill('Payload', message.replace('{', '{"flags":32768,'))
  await app.sees('Components V2')
  await update.click()
  await app.sees('WebHook updated successfully')
  expect(agent.webhooks[0]!.url).toBe(`${url}?with_components=true`)
})

test.for([HOOK, '/'])(
  'a hook at %s is tested with nobody who only calls himself an agent',
  async (path, { app, agent }) => {
    const heard: unknown[] = []
    const impostor = createServer(readCertificate('forged'), ({ url }, response) => {
      heard.push(url)
      response.end()
    })
    await new Promise<void>(done => impostor.listen(0, '127.0.0.1', done))
    onTestFinished(() => void impostor.close())
    const { port } = impostor.address() as AddressInfo
    const hook = { payload: '{}', event: 'server.started', category: 'server' }
    agent.webhooks.push({ ...hook, id: 5, url: `https://127.0.0.1:${port}${path}` })

    app.expectError(/ERR_CERT/)
    await app.openAgent('webhooks')
    await app.press('server.started')
    await app.press('Test WebHook')
    await app.sees('Test webhook failed: Failed to fetch')
    expect(heard).toEqual([])
  },
)

test('without the events that hooks listen to, the list says so instead of offering none', async ({
  app,
  agent,
}) => {
  agent.webhooks.push({ id: 4, url: 'https://hooks.example/a', event: 'server.started' })
  agent.refuse('get_webhook_events', 'database-busy', '', { times: 1 })
  await app.openAgent('webhooks')
  await app.sees('[database-busy]')
  await app.press('Try again')
  await app.press('server.started')
  await app.sees('Available Placeholders')
})

test('deliveries come in pages, and those of a refused hook are said to be missing', async ({
  app,
  agent,
}) => {
  const hook = { url: 'https://hooks.example/a', event: 'server.started', category: 'server' }
  agent.webhooks.push({ ...hook, id: 7 }, { ...hook, id: 8 })
  const now = Math.floor(Date.now() / 1000)
  for (let id = 1; id <= 11; id++)
    agent.webhookDeliveries.push({
      id,
      webhook: 7,
      event: 'server.started',
      status: 'success',
      date: now - id,
      payload: `payload ${id}`,
      response: { steam_id: 76561198000000001n },
    })
  agent.refuse('list_webhook_deliveries', 'database-busy', '', { when: ({ webhook }) => webhook === 8 })

  await app.openAgent('webhooks')
  await app.press('Deliveries')
  await app.sees('Some deliveries could not be loaded: [database-busy]')
  await app.sees(/Showing\s*1\s*to\s*10\s*of\s*11\s*results/)
  await app.press(/^Next/)
  await app.rowWith('server.started').press('Toggle details')
  await app.sees('payload 11')
  await app.sees('76561198000000001')
})

describe('without the right to manage webhooks', () => {
  test.override('agentOptions', { user: { permissions: ['server.view'] } })

  test('the screen says so and asks nothing', async ({ app, agent }) => {
    await app.openAgent('webhooks')
    await app.sees('Permission denied')
    expect(agent.requestsFor('list_webhooks')).toEqual([])
  })
})
