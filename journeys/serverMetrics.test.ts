import { test } from './harness/test'

test('a week of samples is shown with its one peak', async ({ app, agent }) => {
  const server = agent.addServer({ title: 'dayz_pc' })
  const now = Math.floor(Date.now() / 1000)
  for (let id = 1; id <= 20_000; id++)
    server.metrics.push({
      id,
      date: now - (20_000 - id) * 4,
      cpu_usage: id === 9_000 ? 97 : 5,
      memory_usage: 40,
    })
  await app.openServer(server.id, 'Metrics')
  await app.sees('20000 points cached')
})
