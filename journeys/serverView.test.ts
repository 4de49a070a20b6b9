import { expect, test } from './harness/test'

test('an operator goes through the tabs of a server', async ({ app, agent }) => {
  const dayz = agent.addServer({ state: 'server.running', name: 'Chernarus Vanilla' })
  await app.openServer(dayz.id, 'Backups')
  await app.sees('Chernarus Vanilla')
  await app.press('Overview')
  expect(await app.page.getByRole('tab', { selected: true }).innerText()).toBe('Overview')
})
