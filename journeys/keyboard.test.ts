import type { Locator, Page } from 'playwright-core'
import { describe } from 'vitest'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const isFocused = (part: Locator) => part.evaluate(element => element === document.activeElement)

/** What has the focus, and whether something lies above its upper or lower edge. */
const lookAtFocus = (page: Page) =>
  page.evaluate(() => {
    const focused = document.activeElement as HTMLInputElement
    const name = focused.ariaLabel || focused.labels?.[0]?.innerText || focused.innerText.trim()
    const { left, top, bottom, width } = focused.getBoundingClientRect()
    const isCovered = [top + 2, bottom - 2].some(y => {
      const seen = document.elementFromPoint(left + width / 2, y)
      return !focused.contains(seen) && !seen?.contains(focused)
    })
    return { name, isCovered }
  })

test('every field of a long form is in sight while one tabs through it, there and back', async ({
  app,
  agent,
}) => {
  const { page } = app
  const dayz = agent.addServer({ title: 'dayz_pc' })
  await page.setViewportSize({ width: 1280, height: 720 })
  await app.openServer(dayz.id, 'Configuration')
  await app.fill('Server Name', 'Changed')
  await app.page
    .getByRole('button', { name: /Unsaved Changes/ })
    .last()
    .waitFor()

  for (const [key, end] of [
    ['Tab', /Unsaved Changes/],
    ['Shift+Tab', /^Configuration$/],
  ] as const) {
    const stops = []
    do {
      await page.keyboard.press(key)
      stops.push(await lookAtFocus(page))
    } while (stops.length < 100 && !end.test(stops.at(-1)!.name))
    expect(stops.filter(({ isCovered }) => isCovered)).toEqual([])
    expect(stops.length).toBeGreaterThan(10)
    expect(stops.length).toBeLessThan(100)
  }
})

test('the keyboard leaves the code editor after Escape', async ({ app, agent }) => {
  const { keyboard } = app.page
  const dayz = agent.addServer({ files: { 'notes.txt': 'one' } })
  await app.openServer(dayz.id, 'Files')
  await app.page.getByRole('treeitem', { name: 'notes.txt' }).click()
  await app.page.getByRole('textbox', { name: 'notes.txt' }).focus()
  await keyboard.press('Control+f')
  await app.page.getByLabel('Find', { exact: true }).waitFor()
  await keyboard.press('Escape') // which closes the search
  await keyboard.press('Tab')
  await keyboard.press('Escape')
  await keyboard.press('Shift+Tab')
  await keyboard.press('Enter')
  await app.press('Save')
  await app.sees('File updated')
  expect(dayz.files.text('notes.txt')).toBe('    one')
})

describe('in a plain browser', () => {
  test.override('mode', 'browser')

  test('a button in a line of settings is read with the label of its line', async ({ app, agent }) => {
    await app.openServer(agent.addServer().id, 'Settings')
    const press = (name: string) =>
      app.page.getByRole('button', { name, description: 'CPU Affinity Mask' }).click()
    await press('Configure')
    await app.press('Core 1')
    await press('Reset')
    await press('Configure')
  })

  test('a link of the sidebar leads into its screen, and back to the next server', async ({ app, agent }) => {
    const { page } = app
    for (const id of ['east', 'west']) agent.addServer({ id })
    await app.openServer('east')
    await page.getByRole('tab', { name: 'Overview' }).waitFor()
    const main = page.locator('main')
    const link = page.getByTitle('west (stopped)')

    await link.press('Enter')
    await expect.poll(() => isFocused(main)).toBe(true)
    expect(page.url()).toContain('/server/west')
    await page.keyboard.press('Shift+Tab')
    expect(await isFocused(link)).toBe(true)
    await page.keyboard.press('Enter') // which opens nothing new
    await expect.poll(() => isFocused(main)).toBe(true)
    await page.keyboard.press('Tab')
    expect(await main.evaluate(element => element.contains(document.activeElement))).toBe(true)
  })

  test('the sidebar of a narrow window has the focus while it is open', async ({ app, agent }) => {
    const { page } = app
    agent.addServer({ id: 'a' })
    await page.setViewportSize({ width: 900, height: 700 })
    await app.openServer('a')
    await page.getByRole('tab', { name: 'Overview' }).waitFor()
    const sidebar = page.getByRole('complementary')
    const hasFocus = () => sidebar.evaluate(element => element.contains(document.activeElement))
    const toggle = page.getByRole('button', { name: 'Menu', exact: true })

    await toggle.press('Enter')
    await expect.poll(hasFocus).toBe(true)
    await page.keyboard.press('Shift+Tab')
    expect(await hasFocus()).toBe(true)
    await page.keyboard.press('Escape')
    await expect.poll(() => isFocused(toggle)).toBe(true)

    await toggle.press('Enter')
    await page.getByRole('link', { name: 'Dashboard' }).press('Enter')
    await expect.poll(() => page.url()).toContain(`/agents/${AGENT}/dashboard`)
    await expect.poll(() => isFocused(page.locator('main'))).toBe(true)
    await page.getByRole('article').getByRole('link', { name: 'a', exact: true }).press('Enter')
    await expect.poll(() => page.url()).toContain('/server/a')
    await expect.poll(() => isFocused(page.locator('main'))).toBe(true)

    await toggle.press('Enter')
    await sidebar.getByTitle('a (stopped)').press('Enter') // which is open already
    await expect.poll(() => sidebar.evaluate(element => element.hasAttribute('inert'))).toBe(true)
  })

  test('a screen scrolls by keys after a press into it, and stays while its head is used', async ({
    app,
    agent,
  }) => {
    const { page } = app
    agent.addServer({ id: 'a', state: 'server.running' })
    await page.setViewportSize({ width: 1280, height: 450 })
    await app.openServer('a')
    await app.press('Dashboard')
    await page.getByRole('article').getByRole('link', { name: 'a', exact: true }).click()
    await page.getByText(/^Admin password is empty/).waitFor() // the last line to come, which moves the rest
    await page.getByText('Game port').click()
    await page.keyboard.press('End')
    const screen = page.locator('main .page')
    const leftBelow = () => screen.evaluate(box => box.scrollHeight - box.clientHeight - box.scrollTop)
    await expect.poll(leftBelow).toBeLessThan(1)
    expect(await screen.evaluate(box => box.scrollTop)).toBeGreaterThan(100)
    await page.getByRole('button', { name: 'Stop', exact: true }).focus()
    expect(await leftBelow()).toBeLessThan(1)
  })

  test('a chosen game leads on to the id of its server', async ({ app }) => {
    const { page } = app
    await app.openAgent('server/deploy')
    await page.getByTitle('(rust_pc)').press('Enter')
    await page.keyboard.type('weekly')
    await expect.poll(() => app.field('Enter Server ID (4-24 characters)').inputValue()).toBe('weekly')
  })
})
