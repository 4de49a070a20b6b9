import { test } from './harness/test'

test('an operator looks back further than the agent was asked at first', async ({ app, agent }) => {
  const server = agent.addServer({ title: 'dayz_pc' })
  const now = Math.floor(Date.now() / 1000)
  const sample = { cpu_usage: 5, memory_usage: 40 }
  for (let id = 1; id <= 36_000; id++) server.metrics.push({ ...sample, id, date: now - (36_000 - id) * 4 })

  agent.refuse('query_server_metrics', 'busy', 'Try later', { times: 1 })
  await app.openServer(server.id, 'Metrics')
  await app.sees('An error occurred while retrieving historic server metrics')
  await app.press('Try again')
  await app.sees('30000 points cached') // a day and what came with it
  await app.page.locator('canvas').hover()
  for (let turn = 0; turn < 8; turn++) await app.page.mouse.wheel(0, 600)
  await app.sees('36000 points cached')
})
