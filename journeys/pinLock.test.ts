import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { describe, vi } from 'vitest'
import { HOUR } from '../src/core/values/time'
import { test as hostTest } from './harness/host'
import { pageStorage } from './harness/startState'
import { expect, test } from './harness/test'

const settings = { security: { pin: '271828' } }

describe.each(['desktop', 'browser'] as const)('on the %s', mode => {
  test.override('mode', mode)
  test.override('stored', { settings })

  test('nobody gets past the PIN, and a restart asks for it again', async ({ app }) => {
    const { page } = app
    const lock = app.within('Application Locked')
    await lock.sees('PIN required to access application')

    await page.keyboard.type('000000')
    await lock.sees('4 attempts remaining')
    await lock.sees('Please wait before trying again')
    await lock.missesText('Please wait before trying again')

    // Neither Escape nor the keys that walk through a page lead behind the prompt.
    await page.keyboard.press('Escape')
    await page.keyboard.press('Escape')
    for (let step = 0; step < 10; step++) {
      await page.keyboard.press('Tab')
      const behind = await page.evaluate(() =>
        document.activeElement!.matches(':not(body, dialog, dialog *)'),
      )
      expect(behind).toBe(false)
    }

    await page.getByLabel('Enter your 6-digit PIN: 1').focus()
    await page.keyboard.type('2719')
    await page.keyboard.press('ArrowLeft') // a slip can be put right
    await page.keyboard.type('828')
    await app.missesText('Application Locked')
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('271828')

    await page.reload()
    await app.sees('Application Locked')
  })
})

describe('in a plain browser', () => {
  test.override('mode', 'browser')
  test.override('stored', { settings: { security: { ...settings.security, autoLockEnabled: true } } })

  test('a tab begins as locked as the one beside it, also after a sleep', async ({ app }) => {
    const { page } = app
    await app.sees('Application Locked')
    await page.keyboard.type('271828')
    await app.sees('Connect Agent')
    const beside = await page.context().newPage()
    await beside.goto(page.url())
    await beside.getByText('Connect Agent').first().waitFor()
    await app.missesText('Application Locked')

    await page.clock.setSystemTime(Date.now() + HOUR) // no timer runs meanwhile
    await beside.reload()
    await beside.getByText('Application Locked').waitFor()

    await app.sees('Application Locked')
    await page.keyboard.type('000000')
    await app.sees('4 attempts remaining')
    await app.missesText('Please wait before trying again')
    await page.evaluate(() => (location.hash = '#/control-center')) // the tries must not begin anew
    await page.keyboard.type('000000')
    await app.sees('3 attempts remaining')
  })

  test('typing goes on after the lock where it was before', async ({ app }) => {
    const { page } = app
    await app.sees('Application Locked')
    await page.keyboard.type('271828')
    const search = page.getByPlaceholder('Search agents by name or hostname...')
    await search.fill('ga-host')
    for (const key of ['Home', 'ArrowRight', 'ArrowRight']) await page.keyboard.press(key)

    await page.clock.setSystemTime(Date.now() + HOUR)
    await page.keyboard.press('Shift')
    await app.sees('Application Locked')
    await page.keyboard.type('271828')
    await app.missesText('Application Locked')
    await page.keyboard.type('me')
    expect(await search.inputValue()).toBe('game-host')
  })
})

hostTest(
  "the browser's developer tools open nowhere before developer mode is on",
  async ({ start, userDataDir }) => {
    const stored = pageStorage({ isSetUp: true, agents: [], settings, localStorage: {} })
    await writeFile(join(userDataDir, 'page-storage.json'), JSON.stringify(stored))
    const manager = await start({ isPackaged: true, allowDebugging: true })
    const browser = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
    const page = browser.contexts()[0]!.pages()[0]!
    const box = page.getByLabel('Enter your 6-digit PIN: 1')
    await box.waitFor()

    // The browser acts on what the page has let pass.
    await page.evaluate(() => {
      const blocked: string[] = []
      const note = (event: Event) =>
        setTimeout(() => event.defaultPrevented && blocked.push((event as KeyboardEvent).key ?? event.type))
      for (const type of ['keydown', 'contextmenu']) addEventListener(type, note, true)
      Object.assign(globalThis, { blocked })
    })
    const openTools = vi.spyOn(manager.mainWindow()!, 'openDevTools')
    await box.click({ button: 'right' })
    for (const key of ['F12', 'Control+Shift+I', 'F5', 'F1', 'Control+F4']) await page.keyboard.press(key)
    await expect
      .poll(() => page.evaluate('blocked'))
      .toEqual(expect.arrayContaining(['contextmenu', 'F12', 'I', 'F5', 'F1', 'F4']))
    const passesCyrillic = () => {
      const keys = { ctrlKey: true, shiftKey: true, key: 'Ш', code: 'KeyI' }
      return dispatchEvent(new KeyboardEvent('keydown', { ...keys, cancelable: true }))
    }
    expect(await page.evaluate(passesCyrillic)).toBe(false)

    const session = await browser.newBrowserCDPSession()
    const typeOf = async (tools: string) => {
      const { targetInfos } = await session.send('Target.getTargets')
      return targetInfos.find(({ targetId }) => targetId === tools)?.type
    }
    const { targetInfo } = await (await page.context().newCDPSession(page)).send('Target.getTargetInfo')
    const tryTools = async () => {
      const open = session.send as (command: string, of: object) => Promise<{ targetId: string }>
      return (await open.call(session, 'Target.openDevTools', { targetId: targetInfo.targetId })).targetId
    }
    const refused = await tryTools()
    await expect.poll(() => typeOf(refused)).toBeUndefined()

    await page.evaluate(() => desktopAPI!.enableDevFunctions())
    await page.keyboard.press('F5')
    await box.focus()
    await page.keyboard.type('271828')
    await page.getByText('Application Locked').waitFor({ state: 'detached' })
    expect(openTools).not.toHaveBeenCalled()
    await page.keyboard.press('F5')
    await expect.poll(() => openTools.mock.calls.length).toBe(1)
    const allowed = await tryTools()
    await expect.poll(() => typeOf(allowed)).toBe('page') // they have loaded
  },
)
