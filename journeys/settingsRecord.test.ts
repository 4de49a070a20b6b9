import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

test('settings survive a restart, and an export brings them back after a reset', async ({ app }) => {
  const read = () => callStore(app, 'settings', 'getSetting', 'privacy.hidePasswords')
  const isLoaded = () => app.sees('Control Center')
  await isLoaded()
  await callStore(app, 'settings', 'updateSetting', 'privacy.hidePasswords', true)
  await callStore(app, 'settings', 'save')
  await app.page.reload()
  await isLoaded()
  expect(await read()).toBe(true)

  const { data } = (await callStore(app, 'settings', 'exportSettings')) as { data: string }
  await callStore(app, 'settings', 'resetToDefaults', 'privacy')
  expect(await read()).toBe(false)
  await callStore(app, 'settings', 'importSettings', JSON.parse(data))
  await app.page.reload()
  await isLoaded()
  expect(await read()).toBe(true)
})
