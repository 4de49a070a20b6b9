import type { SimulatedServer } from '../simulator/agent/server'
import { expect, test } from './harness/test'

const addEvents = (server: SimulatedServer, count: number) => {
  for (let number = 1; number <= count; number++) server.addEvent(`event.${number}`)
}

test('an operator pages through what happened to a server, and new events come to the front', async ({
  app,
  agent,
}) => {
  const dayz = agent.addServer()
  addEvents(dayz, 120)
  dayz.addEvent('server.edited', { by: 'op', rcon_password: 'geheim' })
  agent.addServer().addEvent('event.elsewhere')
  await app.openServer(dayz.id, 'Server Events')

  await app.sees('Showing 20 events on page 1 of 7 (121 total)')
  await app.rowWith('server.edited').press('Toggle details')
  await app.sees('"by": "op"')
  await app.missesText('geheim')
  await app.missesText('event.elsewhere')

  await app.press(/^Next/)
  await app.sees('event.101')
  await app.missesText('event.102')
  await app.choose('per page', '50 per page')
  await app.sees('Showing 50 events on page 1 of 3 (121 total)')
  await app.press(/^Next/)
  await app.press(/^Next/)
  await app.sees('Showing 21 events on page 3 of 3 (121 total)')
  expect(agent.requestsFor('query_server_events')).toEqual([{ server: dayz.id }])

  dayz.publishMetrics()
  dayz.addEvent('server.started')
  await app.sees('server.started')
  await app.sees('Showing 50 events on page 1 of 3 (122 total)')
  await app.sees('"by": "op"') // still open
  expect(agent.requestsFor('query_server_events')).toHaveLength(2)
})

test('a log that could not be read does not pass for an empty one', async ({ app, agent }) => {
  const dayz = agent.addServer()
  dayz.addEvent('server.crashed')
  agent.refuse('query_server_events', 'database-locked', '', { times: 1 })
  await app.openServer(dayz.id, 'Server Events')
  await app.sees('database-locked')
  await app.press('Try again')
  await app.sees('server.crashed')
})
