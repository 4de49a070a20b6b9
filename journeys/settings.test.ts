import { readFile } from 'node:fs/promises'
import { describe } from 'vitest'
import { OutsideServices } from '../simulator/outside'
import { AccountService } from '../simulator/services/accountService'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { callStore } from './harness/stores'
import { expect, test } from './harness/test'

async function openSettings(app: App, tab?: string) {
  await app.open('/settings')
  await app.sees('Appearance Settings')
  if (tab) await app.press(tab)
}

test('settings show at once, survive a restart when they are saved, and go back to their defaults', async ({
  app,
}) => {
  const hidePasswords = () => app.field(/^Hide passwords/)
  await openSettings(app, 'Privacy mode')
  await hidePasswords().check()
  await app.sees('You have unsaved changes')
  await app.press('Home')
  await app.missesText('You have unsaved changes')
  expect(await app.asksOnClosing(), 'with unsaved settings').toBe(true)
  await openSettings(app, 'Privacy mode')
  await app.press('Save Now')
  await app.sees('Settings saved successfully')
  await app.missesText('You have unsaved changes')
  expect(await app.asksOnClosing(), 'with saved settings').toBe(false)

  await hidePasswords().uncheck()
  const warning = app.page.getByText('You have unsaved changes')
  await warning.click({ trial: true, position: { x: 1, y: 1 }, timeout: 2_000 }) // the message above leaves it free

  await app.page.reload()
  await openSettings(app, 'Privacy mode')
  expect(await hidePasswords().isChecked()).toBe(true)

  await app.press('Reset to Defaults')
  await app.press('Yes')
  await app.sees('Settings reset to defaults')
  expect(await hidePasswords().isChecked()).toBe(false)
})

test('the language changes at once and stays over a restart; a reset brings English back', async ({
  app,
}) => {
  await openSettings(app)
  await app.choose('Language', 'de')
  await app.sees('Anwendungseinstellungen')
  await app.press('Auf Standard zurücksetzen')
  await app.sees('Möchten Sie diese Kategorie wirklich auf die Standardwerte zurücksetzen?')
  await app.press('Nein')
  await app.page.reload()
  await app.sees('Anwendungseinstellungen')
  await app.press('Auf Standard zurücksetzen')
  await app.press('Ja')
  await app.sees('Application Settings')
})

test('a change of the console output reaches the agent as soon as it is saved', async ({ app, agent }) => {
  await openSettings(app)
  await agent.received('whoami')
  expect(agent.requestsFor('enable_stdout')).toEqual([])
  await app.field(/^Agent Console Output/).check()
  await app.open('/') // saved only after a look at something else
  await app.rowWith(AGENT).sees('Connected')
  await openSettings(app)
  await app.press('Save Changes')
  await app.sees('Console setting changed. Reloading application...')
  expect(await agent.received('enable_stdout')).toEqual({ enable: true })
})

describe.each(['desktop', 'browser'] as const)('on the %s', mode => {
  test.override('mode', mode)

  test('exported agents work on a manager that has never seen them', async ({ app, agent }) => {
    const { page } = app
    await app.openAgent()
    await agent.received('whoami') // whoever connects to an agent saves it
    await openSettings(app, 'Import/Export')
    const saving = page.waitForEvent('download')
    await app.press('Export Agents')
    const download = await saving
    expect(download.suggestedFilename()).toMatch(/^manager-agents-\d{4}-\d\d-\d\d\.txt$/)
    const exported = await readFile(await download.path())

    await forgetEverything(app, mode)
    await openSettings(app, 'Import/Export')
    await app.press('Export Agents')
    await app.sees('No configured agents found to export.')

    const picking = page.waitForEvent('filechooser')
    await app.press('Import Agents')
    const visits = agent.requestsFor('whoami').length
    const reloaded = page.waitForEvent('load')
    await (await picking).setFiles({ name: 'agents.txt', mimeType: 'text/plain', buffer: exported })
    await app.sees('Successfully imported 1 agent(s).')
    await app.sees('Reloading to apply imported agents...')
    await reloaded
    await app.openAgent()
    await agent.received('whoami', visits + 1)
  })
})

/** Leaves nothing but the operating region. */
async function forgetEverything({ page }: App, mode: 'desktop' | 'browser') {
  await page.evaluate(async mode => {
    if (mode === 'desktop') await desktopAPI!.connectionsPersist.write([])
    else localStorage.removeItem('websocketConnections')
  }, mode)
  await page.reload()
}

test('a file that holds no agents changes nothing', async ({ app }) => {
  await openSettings(app, 'Import/Export')
  const buffer = Buffer.from('# Manager Agent List Export\n')
  await app.page.setInputFiles('input[type=file]', { name: 'empty.txt', mimeType: 'text/plain', buffer })
  await app.sees('Failed to process import file: Invalid file format: No data found')
})

test('a PIN set in the security tab is asked for at once, can be changed, and goes when it is removed', async ({
  app,
}) => {
  const { page } = app
  const enterPin = async (pin: string) => {
    await page.getByText('Application Locked').click()
    await page.keyboard.type(pin)
    await app.missesText('Application Locked')
  }
  await openSettings(app, 'Security')
  await app.press('Set PIN')
  await app.field('New PIN').pressSequentially('31x4159265')
  expect(await app.field('New PIN').inputValue()).toBe('314159')
  await app.fill('Confirm New PIN', '314158')
  await app.press('Set PIN')
  await app.sees('New PIN and confirmation do not match')
  await app.fill('Confirm New PIN', '314159')
  await page.evaluate(() => {
    const { whenStored } = hostIpc!
    hostIpc!.whenStored = async () => {
      hostIpc!.whenStored = whenStored
      await new Promise(done => setTimeout(done, 100)) // a disk takes a moment
      throw new Error('disk full')
    }
  })
  app.expectError(/disk full/)
  await app.press('Set PIN')
  await app.sees('disk full')
  await app.press('Set PIN') // with what was typed
  await enterPin('314159')

  await app.press('Change PIN')
  await app.fill('Current PIN', '000000')
  await app.fill('New PIN', '271828')
  await app.fill('Confirm New PIN', '271828')
  await app.press('Change PIN')
  await app.sees('Current PIN is incorrect')
  await app.fill('Current PIN', '314159')
  await app.press('Change PIN')
  await app.sees('PIN has been changed successfully')
  await page.reload()
  await enterPin('271828')

  await app.sees('Appearance Settings')
  await app.press('Security')
  await app.field(/^Enable Auto-Lock/).check()
  await app.fill('Inactivity Timeout', '500')
  expect(await app.field('Inactivity Timeout').inputValue()).toBe('120')
  await app.press('Remove PIN')
  const removal = app.within('Remove PIN')
  await removal.root.getByRole('button', { name: 'Remove PIN' }).focus()
  await callStore(app, 'pinAuth', 'requestPinPrompt')
  await page.getByText('Application Locked').click() // the lock is not beside the dialog that it covers
  await page.keyboard.type('271828')
  await page.waitForFunction(() => !document.querySelector('dialog[open]')) // at once: it counts for a second
  await page.keyboard.press('Enter') // many end a PIN with it, too late for the lock
  await removal.press('Remove PIN')
  await app.sees('PIN has been removed successfully')
  await page.reload()
  await app.sees('Appearance Settings')
  await app.missesText('Application Locked')
})

test('developers see the feature flags and change them at once', async ({ app }) => {
  await openSettings(app)
  await app.missesText('Feature Flags')
  await callStore(app, 'torvex-velmora-manager', 'setDebugModeStatus', true)
  await app.press('Feature Flags')
  expect(await app.field(/^firewall_manager_windows/).isDisabled()).toBe(true)
  await app.field(/^firewall_manager_linux/).check()
  const debugMode = () => app.field(/^application_startup_debug_mode/)
  await debugMode().check()
  await app.page.reload()
  await app.sees('Appearance Settings')
  expect(await callStore(app, 'featureFlags', 'isEnabled', 'firewall_manager_linux')).toBe(true)

  await app.press('Privacy mode')
  await app.field(/^Hide passwords/).check()
  await app.press('Save Now')
  await app.openAgent()
  await app.sees('Event Log')
  await openSettings(app, 'Feature Flags')
  await debugMode().uncheck()
  await app.page.reload()
  await app.sees('Appearance Settings')
  await app.missesText('Feature Flags')
})

describe('with an account service', () => {
  test.override('outside', async ({}, { onCleanup }) => {
    const outside = await new OutsideServices().start()
    outside.accountService = await new AccountService().start()
    onCleanup(async () => {
      await outside.stop()
      await outside.accountService!.stop()
    })
    return outside
  })

  test('an operator signs in through the browser and out again', async ({ app, outside }) => {
    await app.open('/settings?tab=torvexLogin')
    await app.press('Sign in with Torvex')
    await app.sees('Account: robin@example.com')
    await app.press('Sign Out')
    await app.sees('Sign in with Torvex')
    expect(outside.accountService!.isAnyoneSignedIn).toBe(false)
  })
})
