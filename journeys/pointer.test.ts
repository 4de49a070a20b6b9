import { isDeepStrictEqual } from 'node:util'
import type { Locator } from 'playwright-core'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'
import type { App } from './harness/app'

test.override('mode', 'browser')
test.override('agentOptions', { version: '1.1.60' })
test.override('stored', { settings: { serverManagement: { enableCustomOrdering: true } } })

const button = (app: App, name: string) => app.page.getByRole('button', { name, exact: true }).first()
const mod = (app: App, name: string) => app.page.getByRole('listitem').filter({ hasText: name })
const file = (app: App, name: string) => app.page.getByRole('treeitem', { name, exact: true })

/** Where it stands, once that holds: what is still loading beside it may move it. */
async function restingPlace(target: Locator) {
  let place: Awaited<ReturnType<Locator['boundingBox']>> = null
  async function holds() {
    const before = place
    place = await target.boundingBox()
    return isDeepStrictEqual(place, before)
  }
  await expect.poll(holds, { interval: 100 }).toBe(true)
  return place!
}

/** Presses it with a pointer that slips down before the button comes up: within it, or onto what lies below. */
async function slip({ page }: App, target: Locator, to: 'within' | 'below' = 'within') {
  await target.scrollIntoViewIfNeeded()
  const { x, y, width, height } = await restingPlace(target)
  const [left, top] = [x + width / 2, to === 'below' ? y + height - 2 : y + height / 2 - 3]
  await page.mouse.move(left, top)
  await page.mouse.down()
  await page.mouse.move(left, top + (to === 'below' ? 9 : 6), { steps: 4 })
  await page.mouse.up()
}

test('a press whose pointer slips counts, and moves nothing', async ({ app, agent }) => {
  await app.rowWith(AGENT).sees('Available')
  await slip(app, button(app, 'Access'))
  await slip(app, button(app, 'View Sessions'))
  await app.within('Active User Sessions').press('Close')
  await slip(app, app.page.getByRole('link', { name: 'Deploy Server' }))
  await slip(app, button(app, 'DayZ, PC').locator('img'))
  await app.sees('Game title selected')

  const mods = [11, 12, 13].map((id, level) => ({ mod_id: id, folder: `@Mod${id}`, level }))
  const files = { 'logs/a.log': '', 'keys/a.key': '' }
  const server = agent.addServer({ title: 'dayz_pc', state: 'server.stopped', files, record: { mods } })
  await app.open(`/agents/${AGENT}/dashboard`)
  await slip(app, button(app, 'Start'))
  await expect.poll(() => server.state).toBe('server.running')

  await slip(app, app.page.getByRole('article').getByRole('link'))
  await app.press('Mods')
  await slip(app, mod(app, '@Mod11'), 'below')
  await slip(app, mod(app, '@Mod12').getByRole('button', { name: 'Remove mod' }))
  await app.missesText('@Mod12')
  expect(agent.requestsFor('mod_change')).toEqual([])
  expect(await app.page.getByText('Drag operation canceled').count()).toBe(0)

  await app.press('Files')
  await slip(app, file(app, 'keys'), 'below')
  await file(app, 'a.key').waitFor()
  expect(agent.requestsFor('move_file')).toEqual([])

  agent.webhooks.push({ id: 1, url: 'https://hooks.example/a', event: 'server.started' })
  await app.openAgent('webhooks')
  await slip(app, app.page.getByRole('listitem').filter({ hasText: 'server.started' })) // marks a line of it
  await app.within('server.started').press('Close')
})

test('a line counts as dragged when the list has scrolled under the pointer', async ({ app, agent }) => {
  const { mouse } = app.page
  const mods = Array.from({ length: 60 }, (_, level) => ({ mod_id: level, folder: `@Mod${level}.`, level }))
  const server = agent.addServer({ title: 'dayz_pc', record: { mods } })
  await app.openServer(server.id, 'Mods')
  await app.sees(/^Admin password is empty/) // the last line to come, which moves the list
  const { x, y } = (await mod(app, '@Mod5.').boundingBox())!
  await mouse.move(x + 100, y + 10)
  await mouse.down()
  await mouse.move(x + 100, y + 15, { steps: 3 })
  await mouse.wheel(0, 400)
  await expect.poll(async () => (await mod(app, '@Mod5.').boundingBox())!.y).toBe(y - 400)
  await mouse.move(x + 100, y + 14)
  await mouse.up()
  await app.sees('Mod order updated for "@Mod5."')
  expect(server.record.mods![15]!.folder).toBe('@Mod5.')
})

test('a press on a line that is still to be drawn chooses none of its buttons', async ({ app, agent }) => {
  const mods = Array.from({ length: 60 }, (_, level) => ({ mod_id: level, folder: `@Mod${level}.`, level }))
  const server = agent.addServer({ title: 'dayz_pc', record: { mods } })
  await app.openServer(server.id, 'Mods')
  // As on a slow computer, where a line is in sight before the page hears of it.
  await app.page.evaluate(() =>
    addEventListener('contentvisibilityautostatechange', event => event.stopPropagation(), true),
  )
  await mod(app, '@Mod59.').click()
  const focused = mod(app, '@Mod59.').locator(':focus')
  expect(await focused.count()).toBe(0) // the space bar would press it
  await app.page.keyboard.press('Tab')
  await focused.waitFor()
})

test('a double click leaves open what its first click has opened', async ({ app, agent }) => {
  const server = agent.addServer({ title: 'dayz_pc', files: { 'keys/a.key': '', 'motd.txt': '' } })
  await app.openAgent()
  await button(app, 'View Sessions').dblclick()
  await app.within('Active User Sessions').press('Close')
  await app.missesText('Active User Sessions')
  await app.page.getByText('CPU:').dblclick()
  expect(await app.page.evaluate(() => `${getSelection()}`)).toBe('CPU')
  await button(app, 'Feedback').dblclick()
  await app.fill('Title *', 'Thanks')

  await app.openServer(server.id, 'Files')
  await file(app, 'keys').dblclick()
  await file(app, 'a.key').waitFor()
  await file(app, 'keys').click()
  await slip(app, file(app, 'keys')) // the browser doesn't count this one
  await app.page.mouse.down()
  await app.page.mouse.up()
  await file(app, 'a.key').click()
  await app.page.keyboard.press('F2')
  await app.page.getByLabel('Search files...').click()
  await app.page.keyboard.type('motd') // the tree doesn't take the focus
  await file(app, 'a.key').waitFor({ state: 'detached' })
  await file(app, 'motd.txt').click({ button: 'right' })
  await app.page.getByRole('menuitem', { name: 'Rename' }).dblclick()
  await app.page.keyboard.type('motd.md\n')
  await file(app, 'motd.md').waitFor()

  await app.openServer(server.id, 'Settings')
  await button(app, 'Update Behaviour').dblclick()
  expect(await button(app, 'Update Behaviour').getAttribute('aria-expanded')).toBe('true')
  await button(app, 'Start').dblclick()
  await button(app, 'Stop').waitFor()
  expect(await app.page.evaluate(() => `${getSelection()}`)).toBe('')
})

test('a double click in a menu that lies over a console leaves the focus where its first click has put it', async ({
  app,
  agent,
}) => {
  const server = agent.addServer({ state: 'server.running', files: { 'motd.txt': '' } })
  await app.page.setViewportSize({ width: 1024, height: 600 })
  await app.openServer(server.id, 'Files')
  await app.press('RCon')
  await file(app, 'motd.txt').click({ button: 'right' })
  await app.page.getByRole('menuitem', { name: 'Rename' }).dblclick()
  await app.page.keyboard.type('motd.md\n')
  await file(app, 'motd.md').waitFor()

  await file(app, 'motd.md').click({ button: 'right' })
  await app.field('RCon console').click()
  await app.page.getByRole('menu').waitFor({ state: 'detached' })
})

test('a double click beside a drawer only closes it', async ({ app, agent }) => {
  agent.users.add({ name: 'anna' })
  await app.openAgent('users')
  const { x, y } = (await button(app, 'anna').boundingBox())!
  await button(app, 'anna').click()
  const drawer = app.page.getByRole('dialog')
  await drawer.waitFor()
  // Just now it is the rest of the double click that has opened it.
  const pressBeside = () => app.page.mouse.dblclick(x + 5, y + 5).then(() => drawer.count())
  await expect.poll(pressBeside).toBe(0)
})
