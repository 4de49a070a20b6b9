import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Page } from 'playwright-core'
import { build, preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { shareBrowser } from '../harness/browserMode'

const { getBrowser, close: closeBrowser } = shareBrowser()
let server: PreviewServer
let page: Page

beforeAll(async () => {
  const root = fileURLToPath(new URL('../..', import.meta.url))
  const outDir = 'build/gallery'
  const input = 'journeys/gallery/index.html'
  await build({ root, logLevel: 'error', build: { outDir, rolldownOptions: { input } } })
  server = await preview({ root, build: { outDir }, preview: { port: 0, host: '127.0.0.1' } })
})
afterAll(async () => {
  await closeBrowser()
  await server?.close()
})
beforeEach(async () => {
  const context = await (await getBrowser()).newContext({ viewport: { width: 1440, height: 900 } })
  page = await context.newPage()
  page.setDefaultTimeout(30_000)
  await page.goto(`${server.resolvedUrls!.local[0]}journeys/gallery/index.html`)
  return () => context.close()
})

const button = (name: string) => page.getByRole('button', { name, exact: true }).filter({ visible: true })
const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
const focused = () => page.evaluate(() => document.activeElement?.textContent?.trim())

test('only the topmost dialog answers Escape, and each gives the focus back', async () => {
  await button('Rename').click()
  const rename = dialog('Edit Server Display Name')
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT')

  await rename.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog', { name: 'Delete server "dayz-7f3a21"?' }).waitFor()
  await page.keyboard.press('Escape') // means no
  await page.getByText('Kept').waitFor()
  expect(await rename.isVisible()).toBe(true)
  await expect.poll(focused).toBe('Delete')

  await page.keyboard.press('Escape')
  await rename.waitFor({ state: 'hidden' })
  await expect.poll(focused).toBe('Rename')
})

test('a dialog keeps the focus inside and is sent with Enter', async () => {
  await button('Rename').click()
  const rename = dialog('Edit Server Display Name')
  await rename.waitFor()
  for (let presses = 0; presses < 7; presses++) {
    await page.keyboard.press(presses < 5 ? 'Tab' : 'Shift+Tab')
    expect(await rename.evaluate(box => box.contains(document.activeElement))).toBe(true)
  }
  await rename.getByLabel('Display Name').fill('Livonia')
  await page.keyboard.press('Enter')
  await page.getByText('Saved Livonia').waitFor()
  await rename.waitFor({ state: 'hidden' })
})

test('a press beside closes one layer at a time, and text dragged out of a field closes none', async () => {
  await button('Edit in a drawer').dblclick()
  const drawer = dialog('server.crashed')
  const field = (await drawer.getByLabel('URL').boundingBox())!
  await page.mouse.move(field.x + 200, field.y + 10)
  await page.mouse.down()
  await page.mouse.move(100, 600)
  await page.mouse.up()

  await drawer.getByRole('button', { name: 'Add header' }).click()
  await button('X-Team').waitFor()
  await page.mouse.click(100, 600)
  await button('X-Team').waitFor({ state: 'detached' })
  expect(await drawer.isVisible()).toBe(true)

  // A dialog that opens from the drawer lies on it, although its screen placed it earlier.
  await drawer.getByRole('button', { name: 'Delete' }).click()
  await button('No').dblclick()
  expect(await drawer.isVisible()).toBe(true)
  // Just now it would have been the rest of the double click.
  const pressBeside = () => page.mouse.click(100, 600).then(() => drawer.isVisible())
  await expect.poll(pressBeside).toBe(false)
})

test('a drawer stays while its request is under way and after a refusal', async () => {
  await button('Edit in a drawer').click()
  const drawer = dialog('server.crashed')
  const submit = drawer.getByRole('button', { name: 'Update WebHook' })
  await submit.click()
  await expect.poll(() => submit.isDisabled()).toBe(true)
  await page.keyboard.press('Escape')
  await page.getByText('Update failed: The agent is not connected.').waitFor()
  expect(await drawer.isVisible()).toBe(true)
  await submit.click()
  await drawer.waitFor({ state: 'detached' })
})

test('a menu opens alone and is walked with the arrow keys', async () => {
  await button('Actions for @CF').click()
  await button('Tools').click()
  await expect.poll(() => page.locator('.menu').count()).toBe(1)

  await page.keyboard.press('ArrowDown')
  await expect.poll(focused).toBe('Shell')
  await page.keyboard.press('ArrowUp')
  await expect.poll(focused).toBe('Remove')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await dialog('Edit Server Display Name').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('Tools')

  await page.keyboard.press('ArrowUp')
  await expect.poll(focused).toBe('Remove')
  await page.keyboard.press('Tab')
  await expect.poll(() => page.locator('.menu').count()).toBe(0)
})

test('a list is put in order by keyboard and mouse, and put back when saving fails', async () => {
  const mods = page.locator('li', { has: page.getByRole('button', { name: 'Drag to reorder' }) })
  const order = async () => (await mods.locator('span.truncate').allTextContents()).join(' ')
  const grip = (index: number) => mods.nth(index).getByRole('button', { name: 'Drag to reorder' })
  const isSaved = () => page.locator('ul[aria-busy=false]', { has: mods }).waitFor()

  await grip(0).focus()
  await page.keyboard.press('Alt+ArrowDown')
  await expect.poll(order).toBe('@Expansion-Bundle @CF @BuildAnywhere @AdminTools')
  await isSaved()
  await page.keyboard.press('Alt+ArrowDown') // the focus went along
  await expect.poll(order).toBe('@Expansion-Bundle @BuildAnywhere @CF @AdminTools')
  await isSaved()

  await grip(3).dragTo(mods.nth(0))
  await expect.poll(order).toBe('@AdminTools @Expansion-Bundle @BuildAnywhere @CF')
  await isSaved()

  await page.getByLabel('Refuse the next order').check()
  await grip(0).dragTo(mods.nth(2))
  await expect.poll(order).toBe('@Expansion-Bundle @BuildAnywhere @AdminTools @CF')
  await expect.poll(order).toBe('@AdminTools @Expansion-Bundle @BuildAnywhere @CF')
})

test('a console follows its end unless the reader scrolled up, and starts over when it is emptied', async () => {
  const console = page.locator('div.console')
  const isAtEnd = () => console.evaluate(box => box.scrollTop + box.clientHeight >= box.scrollHeight - 1)
  await button('To the end').click()
  await page.getByText('2 players in total').waitFor()
  await button('Append').click()
  await console.getByText('Average server FPS: 502.42').waitFor()
  expect(await isAtEnd()).toBe(true)

  await console.evaluate(box => (box.scrollTop -= 100))
  await button('Append').click()
  await page.getByText('504 lines').waitFor()
  expect(await isAtEnd()).toBe(false)
  expect(await console.locator('> div').count()).toBeLessThanOrEqual(27)

  await button('Clear').click()
  await button('Append').click()
  await console.getByText('Script error in tent.c:0').waitFor()
  expect(await console.evaluate(box => box.scrollHeight <= box.clientHeight)).toBe(true)
})

test('concealed values show when they are pressed, inside a link and in a disabled field too', async () => {
  const text = page.getByText('198.51.100.7')
  const isConcealed = () => text.evaluate(span => span.classList.contains('privacy-concealed'))
  await page.getByLabel('Hide IP addresses').check()
  expect(await isConcealed()).toBe(true)
  await text.click()
  expect(await isConcealed()).toBe(false)
  await text.click()
  expect(await isConcealed()).toBe(true)
  expect(page.url()).not.toContain('#followed')

  const field = page.getByLabel('Network Interface')
  const frame = page.getByLabel('Public Address')
  const classes = (input: typeof field) => input.getAttribute('class')
  expect(await classes(field)).toContain('privacy-concealed')
  await field.click()
  expect(await classes(field)).not.toContain('privacy-concealed')
  await field.blur()
  expect(await classes(field)).toContain('privacy-concealed')

  await frame.click({ force: true })
  await expect.poll(() => classes(frame)).not.toContain('privacy-concealed')
  await frame.click({ force: true })
  await expect.poll(() => classes(frame)).toContain('privacy-concealed')

  await page.getByLabel('Hide IP addresses').uncheck()
  await text.click()
  expect(page.url()).toContain('#followed')
})

test('a table sorts, ticks and opens its lines', async () => {
  const cells = () => page.locator('tbody td:nth-child(5)').allTextContents()
  await button('Files').click()
  await expect.poll(cells).toEqual(['99', '1,281', '1,284'])
  await button('Files').click()
  await expect.poll(cells).toEqual(['1,284', '1,281', '99'])

  await page.getByLabel('Select all backups on this page').click()
  await expect.poll(() => page.locator('tr[aria-selected=true]').count()).toBe(3)
  await button('Toggle details').last().click()
  await page.getByText('99 files in b-20261229-0400').waitFor()
})

test('a wizard goes on once its step is complete, and work that must not be disturbed covers the page', async () => {
  await button('Create task').click()
  const wizard = dialog('Create task')
  expect(await wizard.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await wizard.getByLabel('Guided setup').check()
  await wizard.getByRole('button', { name: 'Next' }).dblclick() // finishes nothing unseen
  await wizard.getByText('Step 2 of 2').waitFor()
  await wizard.getByRole('button', { name: 'Create task' }).click()

  const overlay = dialog('Rebuilding the server...')
  await overlay.waitFor()
  await page.keyboard.press('Escape')
  await page.mouse.click(10, 10)
  expect(await overlay.isVisible()).toBe(true)
})

test('a slice of the ring hides and comes back by its legend', async () => {
  const free = button('Free: 1.26 TB')
  await free.click()
  await expect.poll(() => free.getAttribute('aria-pressed')).toBe('false')
  await free.click()
  await expect.poll(() => free.getAttribute('aria-pressed')).toBe('true')
})

test('a catalogue of 50,000 finds by name and id, and collects each entry once', async () => {
  await button('Add Workshop Mod').click()
  const catalogue = dialog('Mod Management')
  const search = catalogue.getByRole('searchbox', { name: 'Search for mods...' })
  await search.fill('winter pack 49')
  await catalogue.getByText('277 / 50,000 entries').waitFor()
  await catalogue.getByRole('button', { name: 'Add' }).nth(5).focus()
  const firstRow = () => catalogue.getByRole('listitem').first().textContent()
  const before = await firstRow()
  await catalogue.getByRole('list').evaluate(list => (list.scrollTop = 80))
  await expect.poll(firstRow).not.toBe(before)
  expect(await focused()).toBe('Add')

  await search.fill('2500000007')
  await catalogue.getByText('1 / 50,000 entries').waitFor()
  await catalogue.getByRole('button', { name: 'Add' }).dblclick()
  expect(await catalogue.getByText('pending').count()).toBe(1)

  await catalogue.getByRole('button', { name: 'Close' }).click()
  await button('Add Workshop Mod').click()
  expect(await search.inputValue()).toBe('2500000007')
  await catalogue.getByRole('button', { name: 'Download and add mods' }).click()
  await catalogue.getByText('50 MB / 200 MB').waitFor()
  expect(await catalogue.getByRole('button', { name: 'Add' }).count()).toBe(0)
})

test('bytes are saved as a file', async () => {
  const [download] = await Promise.all([page.waitForEvent('download'), button('Save two bytes').click()])
  expect(download.suggestedFilename()).toBe('download')
  expect(await readFile(await download.path(), 'utf8')).toBe('Hi')
})

test('a tree is walked, renamed in and moved about', async () => {
  const line = (name: string) => page.getByRole('treeitem', { name, exact: true })
  await line('mpmissions').click()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowRight')
  await line('types.xml').waitFor()
  await page.keyboard.press('ArrowLeft')
  await line('types.xml').waitFor({ state: 'detached' })
  /** What a screen reader reads out. */
  const current = () =>
    page.evaluate(() => {
      const line = document.activeElement?.getAttribute('aria-activedescendant')
      return line && document.getElementById(line)?.textContent?.trim()
    })
  await expect.poll(current).toBe('dayzOffline.chernarusplus')

  await page.keyboard.press('F2')
  await page.keyboard.type('dayzOffline.enoch')
  for (const key of ['Enter', 'Escape'])
    // of an input method
    await page.locator('input:focus').dispatchEvent('keydown', { key, isComposing: true })
  await page.keyboard.press('Enter')
  await page.getByText('dayzOffline.chernarusplus is dayzOffline.enoch').waitFor()
  await expect.poll(current).toBe('dayzOffline.chernarusplus') // the tree has the focus again
  await page.keyboard.press('ArrowUp') // the keys still walk
  await expect.poll(current).toBe('mpmissions')

  await line('serverDZ.cfg').dragTo(line('keys'))
  await page.getByText('serverDZ.cfg goes to keys').waitFor()
  await line('mpmissions').dragTo(line('dayzOffline.chernarusplus')) // into itself
  await line('dayzOffline.chernarusplus').dragTo(line('serverDZ.cfg'))
  await page.getByText('dayzOffline.chernarusplus goes to the top').waitFor()
  expect(await page.getByText('mpmissions goes to').count()).toBe(0)
})

test('a folder of a server is picked, and cards change places by keyboard', async () => {
  await button('Choose a folder').click()
  await page.getByRole('dialog').getByRole('treeitem', { name: 'profiles', exact: true }).click()
  await button('Select Directory').click()
  await page.locator('.toast').getByText('profiles').waitFor()

  const cards = page.getByRole('article').filter({ hasText: /^(Chernarus|Livonia|Everon|Knox County)$/ })
  await page.getByRole('slider').first().press('Alt+ArrowRight')
  await expect.poll(() => cards.first().textContent()).toBe('Livonia')
})

test('a menu at the pointer closes for the line that has it, and leads to a question', async () => {
  const line = (name: string) => page.getByRole('treeitem', { name, exact: true })
  const menu = page.getByRole('menu')
  await line('keys').click({ button: 'right' })
  await menu.getByText('keys').waitFor()
  await line('mpmissions').click({ button: 'right' })
  await menu.getByText('mpmissions').waitFor()
  await line('mpmissions').click({ button: 'right' })
  await menu.waitFor({ state: 'detached' })
  await line('mpmissions').click({ button: 'right' })

  await button('Create new folder').click()
  const question = dialog('Enter folder name:')
  await question.getByRole('textbox').fill(' custom ')
  await page.keyboard.press('Enter')
  await dialog('Creating custom...').waitFor()
  await page.getByText('Created custom', { exact: true }).waitFor()
  await question.waitFor({ state: 'detached' })
})

test('a number field puts right what was typed once it is left', async () => {
  const field = page.getByLabel('Grace Period')
  for (const [typed, kept] of [
    ['90', '90'],
    ['', '90'],
    ['4000', '600'],
    ['0', '1'],
  ] as const) {
    await field.fill(typed)
    await field.blur()
    expect(await field.inputValue()).toBe(kept)
  }
})

test('the arrow keys walk through a row of tabs, and Enter opens one', async () => {
  const selected = () => page.getByRole('tab', { selected: true }).first().innerText()
  await page.getByRole('tab', { name: 'General' }).focus()
  await page.keyboard.press('ArrowLeft')
  expect(await focused()).toBe('History')
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowRight')
  expect(await selected()).toBe('General')
  await page.keyboard.press('Enter')
  expect(await selected()).toBe('Editor')
})

test('code is edited, judged, formatted and searched', async () => {
  const code = page.locator('.panel', { has: page.getByRole('heading', { name: 'cfggameplay.json' }) }).last()
  const line = (text: string) => code.locator('.view-line').getByText(text, { exact: true }).first()
  const { keyboard } = page
  await code.getByText('JSON is valid').waitFor()
  await line('"version"').click()
  await keyboard.press('Control+Home')
  await keyboard.type('x')
  await code.getByText(/^Unexpected token/).waitFor()
  await keyboard.press('Control+z')
  await code.getByText('JSON is valid').waitFor()

  await code.getByRole('button', { name: 'Format' }).click()
  await expect.poll(() => code.locator('.view-line').nth(1).innerText()).toMatch(/^\s+"version":\s123,$/)
  await line('"version"').click()
  await keyboard.press('Control+f')
  await keyboard.type('"on": true')
  await code.getByText('1 of 40').waitFor()
  await keyboard.press('Escape')
  await keyboard.press('Control+z') // what came from outside can be undone too
  await expect.poll(() => code.locator('.view-line').count()).toBe(1)

  await line('"version"').click({ button: 'right' })
  const entry = page.locator('.monaco-menu').getByText('Copy', { exact: true })
  expect(await entry.evaluate(text => getComputedStyle(text).color)).toBe('rgb(255, 255, 255)')
})

test('a schedule is chosen once or again and again, and typing never leaves the field', async () => {
  const shows = (schedule: string) => page.getByText(schedule, { exact: true }).waitFor()
  const day = (number: number) => page.getByRole('gridcell').filter({ hasText: new RegExp(`^${number}$`) })
  await shows('Again and again: 0 30 22 * * 1,5')
  await page.getByRole('group', { name: 'Schedule' }).getByRole('button', { name: 'Wed' }).click()
  await shows('Again and again: 0 30 22 * * 1,3,5')
  await page.getByLabel('Frequency').selectOption('Custom expression')
  const custom = page.getByPlaceholder('0 0 4 * * 1')
  await custom.pressSequentially('0 30 4 * * *')
  await shows('Again and again: 0 30 4 * * *')
  expect(await custom.isVisible()).toBe(true)

  await page.getByLabel('One-time').check()
  await page.getByRole('button', { name: /^Date and time/ }).click()
  await day(15).click()
  await page.getByLabel('Hour').fill('25')
  await page.getByLabel('Minute').fill('7')
  await page.keyboard.press('Enter')
  await page.getByText(/^Once: \d{4}-\d\d-15T23:07$/).waitFor()
  await page.getByRole('gridcell').first().waitFor({ state: 'detached' })

  await page.getByRole('button', { name: /^Date and time/ }).click()
  expect(await page.getByLabel('Minute').inputValue()).toBe('07')
  await day(15).click()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.getByText(/^Once: \d{4}-\d\d-16T23:07$/).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('gridcell').first().waitFor({ state: 'detached' })

  const days = page.getByRole('button', { name: /^Days:/ })
  await days.click()
  await day(10).click()
  await day(12).click()
  await expect.poll(() => days.textContent()).toBe('Dec 10, 2026 - Dec 12, 2026')
})
