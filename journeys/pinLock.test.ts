import { describe } from 'vitest'
import { expect, test } from './harness/test'

describe.each(['desktop', 'browser'] as const)('on the %s', mode => {
  test.override('mode', mode)
  test.override('stored', { settings: { security: { pin: '271828' } } })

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
    await page.keyboard.type('271828')
    await app.missesText('Application Locked')
    expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('271828')

    await page.reload()
    await app.sees('Application Locked')
  })
})
