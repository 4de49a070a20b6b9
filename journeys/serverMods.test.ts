import type { SimulatedAgent } from '../simulator/agent/agent'
import type { OutsideServices } from '../simulator/outside'
import { expect, test } from './harness/test'

test.override('mode', 'browser')
test.override('agentOptions', { version: '1.1.60' })

/** A DayZ server that is down, with these client mods. */
function addDayz(agent: SimulatedAgent, names: Record<number, string>, id = 'dayz') {
  const mods = Object.entries(names).map(([id, name], level) => {
    agent.mods.add(Number(id), { name })
    return { mod_id: Number(id), folder: `@${name}`, level, server_mod: false, version: '1' }
  })
  return agent.addServer({ id, title: 'dayz_pc', state: 'server.stopped', record: { mods } })
}

function fillCatalogue(outside: OutsideServices, titles: Record<number, string>, key = 'dayz') {
  const idOf = key === 'pzomboid' ? String : Number // some catalogues write texts
  const body = Object.entries(titles).map(([id, title]) => ({ id: idOf(id), title, v: '2' }))
  outside.replies[`GET /workshop/${key}.json`] = { body }
}

const orderOf = ({ record }: { record: { mods?: { mod_id: unknown }[] } }) =>
  record.mods?.map(mod => mod.mod_id)

test('an operator puts mods in order by arrow, key and drag, also while searching', async ({
  app,
  agent,
}) => {
  const server = addDayz(agent, { 11: 'Alpha', 12: 'Beta', 13: 'Gamma', 14: 'Delta' })
  await app.openServer(server.id, 'Mods')
  const answers = agent.hold('mod_change', { times: 1 })
  await app.rowWith('@Beta').press('Move down in load order')
  await app.rowWith('@Beta').press('Move down in load order') // counts, though the first is still under way
  expect(await app.asksOnClosing()).toBe(true)
  answers.release()
  await expect.poll(() => orderOf(server)).toEqual([11, 13, 14, 12])
  await app.page.locator('li:has-text("@Delta") + li:has-text("@Beta")').waitFor()
  await app.rowWith('@Beta').press('Move up in load order')
  await expect.poll(() => orderOf(server)).toEqual([11, 13, 12, 14])
  await app.page.locator('li:has-text("@Beta") + li:has-text("@Delta")').waitFor()
  await app.secondClick() // on the arrow of Delta, which has come under the pointer
  await expect.poll(() => orderOf(server)).toEqual([11, 12, 13, 14])
  await app.rowWith('@Gamma').press('Move up in load order')
  await expect.poll(() => orderOf(server)).toEqual([11, 13, 12, 14])
  const line = (name: string) => app.page.getByRole('listitem').filter({ hasText: name })
  const isSaved = () =>
    app.page
      .locator('ul[aria-busy=false]')
      .filter({ has: line('@Delta') })
      .waitFor()
  await isSaved()
  await app.rowWith('@Delta').press('Drag to reorder')
  await app.page.keyboard.press('Alt+ArrowUp')
  await expect.poll(() => orderOf(server)).toEqual([11, 13, 14, 12])

  await app.fill('Search', 'gama') // hides Beta, Alpha and Delta
  await app.missesText('@Beta')
  expect(await app.page.getByRole('button', { name: 'Move up in load order' }).count()).toBe(0)
  await app.fill('Search', '')
  await app.sees('@Beta')
  await isSaved()
  await line('@Gamma').dragTo(line('@Beta'))
  await expect.poll(() => orderOf(server)).toEqual([11, 14, 12, 13])
  await isSaved()
  const removal = agent.hold('remove_mod', { onlyAnswer: true })
  await app.rowWith('@Alpha').press('Remove mod')
  await agent.received('remove_mod')
  await line('@Gamma').dragTo(line('@Beta')) // while Alpha still shows
  removal.release()
  await expect.poll(() => orderOf(server)).toEqual([14, 13, 12])

  agent.refuse('mod_change', 'mod-error', 'The server is locked')
  await app.rowWith('@Delta').press('Move down in load order')
  await app.sees('Failed to update Mod "14"')
  await app.sees('[mod-error] The server is locked')
})

test('quick presses on an arrow move one mod on, which the browser counts 1, 2, 3, 1, 2', async ({
  app,
  agent,
}) => {
  const server = addDayz(agent, { 11: 'A', 12: 'B', 13: 'C', 14: 'D', 15: 'E', 16: 'F' })
  await app.openServer(server.id, 'Mods')
  await app.rowWith('@A').root.getByRole('button', { name: 'Move down in load order' }).hover()
  for (const clickCount of [1, 2, 3, 1, 2]) {
    await app.page.mouse.down({ clickCount })
    await app.page.mouse.up({ clickCount })
    await app.page.locator('li:first-child:has-text("@B")').waitFor() // under the pointer, from the first press on
  }
  await expect.poll(() => orderOf(server)).toEqual([12, 13, 14, 15, 16, 11])
})

test('what the header opens lies in front of the mod list', async ({ app, agent }) => {
  await app.page.setViewportSize({ width: 1024, height: 768 })
  await app.openServer(addDayz(agent, { 11: 'Alpha' }).id, 'Mods')
  await app.sees('@Alpha')
  await app.press('Feedback')
  for (const field of ['Title *', 'Description *', 'Contact E-Mail']) await app.field(field).click()
})

test('a title line that the keyboard has brought in front of the mod list takes presses too', async ({
  app,
  agent,
}) => {
  const names = Array.from({ length: 40 }, (_, place) => [place + 11, `Mod${place}`])
  const server = addDayz(agent, Object.fromEntries(names))
  await app.openServer(server.id, 'Mods')
  await app.sees('@Mod39')
  for (const _ of ['Start', 'Operations']) await app.page.keyboard.press('Shift+Tab')
  await app.page.getByRole('button', { name: 'Start', exact: true }).hover()
  await app.page.mouse.wheel(0, 2_000)
  await expect.poll(async () => (await app.field('Search').boundingBox())?.y).toBeLessThan(80)
  await app.page.mouse.down()
  await app.page.mouse.up()
  await expect.poll(() => server.state).toBe('server.running')
})

test('a server mod is dragged, whichever way the agent counts places', async ({ app, agent }) => {
  const server = addDayz(agent, { 11: 'Alpha', 12: 'Beta' })
  for (const [level, id] of [21, 22, 23, 24].entries())
    server.record.mods!.push({ mod_id: id, folder: `@Server${id}`, level, server_mod: true })
  await app.openServer(server.id, 'Mods')
  const line = (id: number) => app.page.getByRole('listitem').filter({ hasText: `@Server${id}` })
  agent.mods.counting = 'inGroup'
  const answer = agent.hold('mod_change', { times: 1 })
  await line(21).dragTo(line(23))
  await line(24).dragTo(line(22))
  await app.sees('Drag and drop is disabled while updating mods')
  answer.release()
  await expect.poll(() => orderOf(server)).toEqual([11, 12, 22, 23, 21, 24])
  await app.sees('Mod order updated for "@Server21"')
  await line(24).dragTo(line(22))
  await expect.poll(() => orderOf(server)).toEqual([11, 12, 24, 22, 23, 21])
  expect(agent.requestsFor('mod_change')).toHaveLength(3) // by now the manager knows
  await app.missesText(/Failed to update/)
})

test('a mod comes from the catalogue through its download onto the server', async ({
  app,
  agent,
  outside,
}) => {
  fillCatalogue(outside, { 21: 'Winter Roads', 22: 'Winter Fishing', 11: 'Alpha' })
  const server = addDayz(agent, { 11: 'Alpha' })
  agent.mods.writesDetailsAsText = true
  agent.pace.workMs = 400
  await app.openServer(server.id, 'Mods')
  await app.press('Add Workshop Mod')
  const catalogue = app.within('Mod Management')
  await catalogue.fill('Search for mods...', 'winter')
  await catalogue.sees('2 / 3 entries')
  for (const name of ['Winter Roads', 'Winter Fishing']) await catalogue.rowWith(name).press('Add')
  await catalogue.root.getByRole('button', { name: 'Remove: Winter Roads' }).dblclick() // and the other stays
  await catalogue.rowWith('Winter Roads').press('Add')
  agent.refuse('download_mod', 'steam-error', 'No such item', { when: ({ entity_id }) => entity_id === 22 })
  await catalogue.press('Download and add mods')
  await expect.poll(() => agent.downloads.running).toHaveLength(1)
  await agent.restart() // and so it forgets the download
  await app.sees('Winter Roads installed')
  await app.sees('[steam-error] No such item')
  await expect.poll(() => server.record.mods?.length).toBe(2)
  await catalogue.sees('No mods staged.')
  await catalogue.press('Close')
  await app.sees('Client Mods')
  await app.sees(/^Winter/)
})

test('a purged mod takes its folder along, but never a folder that isn’t its own', async ({ app, agent }) => {
  const server = addDayz(agent, { 11: 'Alpha' })
  server.record.mods!.push({ mod_id: 'local', folder: '@Alpha/..', level: 1, server_mod: false })
  server.record.mods!.push({ mod_id: 'own', folder: '@Ours', level: 2, server_mod: false })
  for (const file of ['@Alpha/mod.cpp', '@Ours/mod.cpp', 'serverDZ.cfg']) server.files.write(file, '')
  await app.openServer(server.id, 'Mods')
  for (const folder of ['@Alpha/..', '@Alpha']) {
    await app.press(folder)
    await app.press('Purge mod')
    await expect.poll(() => server.record.mods?.some(mod => mod.folder === folder)).toBe(false)
  }
  await app.sees('The files of @Alpha/.. stay on the server')
  await expect.poll(() => server.files.has('@Alpha/mod.cpp')).toBe(false)
  expect(server.files.has('serverDZ.cfg')).toBe(true)

  for (const answer of ['No', 'Yes']) {
    await app.press('@Ours')
    await app.press('Purge mod')
    await app.sees('Delete the folder "@Ours" with all its files?')
    expect(server.record.mods).toHaveLength(1)
    await app.press(answer)
  }
  await expect.poll(() => server.files.has('@Ours/mod.cpp')).toBe(false)
})

test.for(['dayz_pc', 'squad', 'pzomboid', 'rust_pc', 'arma_reforger_pc'])(
  'a double click removes one mod of %s, and a press on another line counts',
  async (title, { app, agent }) => {
    const mods = [11, 12, 13, 14].map((id, level) => ({ mod_id: id, folder: `Mod ${id}`, level }))
    const game = { mods: mods.map(({ mod_id, folder }) => ({ modId: String(mod_id), name: folder })) }
    const record = { mods, game: { plugin_manager: { oxide: { installed: true } } } }
    const server = agent.addServer({ title, state: 'server.running', record, gameConfig: { game } })
    await app.openServer(server.id, 'Mods')
    const buttons = app.page.getByRole('button', { name: /^Remove (mod|plugin|Workshop item)$/ })
    await buttons.first().click({ position: { x: 5, y: 5 } })
    await app.missesText('Mod 11')
    await app.secondClick()
    await buttons.nth(1).click()
    await app.missesText('Mod 13')
    expect(agent.requestsFor('remove_mod').map(({ entity_id }) => Number(entity_id))).toEqual([11, 13])
  },
)

test('missing bindings are restored, one that is refused is named, and a removed mod stays away', async ({
  app,
  agent,
}) => {
  const server = addDayz(agent, { 11: 'Alpha', 12: 'Beta', 13: 'Gamma', 14: 'Delta' })
  for (const id of ['11', '12', '13', '14']) agent.mods.unbound.add(id)
  agent.writesEmptyListsAsNull = true
  await app.openServer(server.id, 'Mods')
  await app.rowWith('@Beta').sees('No Binding')
  const second = agent.hold('install_mod', { times: 1 })
  agent.refuse('install_mod', 'mod-error', 'Disk full', { times: 1 })
  await app.press('Restore bindings')
  await app.press('Yes')
  await agent.received('install_mod', 2)
  await app.rowWith('@Delta').press('Remove mod')
  await app.missesText('@Delta')
  second.release()
  await app.sees('Failed to restore binding for mod @Alpha (11): [mod-error] Disk full')
  await app.sees('2 mod(s) restored, 1 failed')
  await app.rowWith('@Beta').missesText('No Binding')
  await app.rowWith('@Alpha').sees('No Binding')
  expect(orderOf(server)).toEqual([11, 12, 13])
})

test('a mod list goes from one server to another, whatever happens to its tab', async ({ app, agent }) => {
  const source = addDayz(agent, { 11: 'Alpha', 12: 'Beta', 13: 'Gamma', 14: 'Delta' }, 'source')
  for (const [level, id] of [21, 22].entries()) {
    agent.mods.add(id)
    source.record.mods!.push({ mod_id: id, folder: `@Server${id}`, level, server_mod: true })
  }
  const target = addDayz(agent, { 31: 'Old' }, 'target')
  await app.openServer(source.id, 'Mods')
  await app.press('Share Modlist')
  await app.sees('Modlist Share Code')
  const code = await app.field('Modlist Share Code').inputValue()

  await app.openServer(target.id, 'Mods')
  await app.press('Share Modlist')
  await app.press('Import Share Code')
  await app.page.keyboard.insertText(code.slice(5)) // the field has the focus
  await app.press('Validate and Proceed')
  await app.sees('Failed to parse share code. Please check the format.')
  await app.fill('Paste Share Code', code)
  await app.press('Validate and Proceed')
  await app.press(/I understand that all existing mods/)
  const install = agent.hold('install_mod')
  agent.refuse('install_mod', 'mod-error', 'Disk full', { times: 1 })
  agent.refuse('remove_mod', 'mod-error', 'In use', { when: ({ entity_id }) => entity_id === 32 })
  target.record.mods!.push({ mod_id: 32, folder: '@Newer', level: 1 }) // by somebody else, meanwhile
  await app.press('Start Import')
  await agent.received('install_mod', 2)

  // It goes on behind whatever the operator does.
  const panel = app.within('Import Modlist')
  await panel.press('Close')
  await app.sees('@Old') // until there is something in its place
  await app.press('Overview')
  await app.open('/')
  await app.openServer(target.id, 'Mods')
  const share = app.page.getByRole('button', { name: 'Share Modlist' })
  await expect.poll(() => share.getAttribute('aria-busy')).toBe('true')
  await share.click()
  await panel.sees('Importing modlist... Please do not close this window.')
  install.release()
  await app.sees('5 added, 1 failed (0 skipped)')
  await app.sees('Failed to add mod @Alpha (11): [mod-error] Disk full')
  await app.sees('Mod "@Newer" failed to remove: [mod-error] In use')
  expect(orderOf(target)).toEqual([12, 13, 14, 32, 21, 22])
  expect(await panel.field('Paste Share Code').inputValue()).toBe(code) // for another try
  await panel.press('Close')
  await app.sees('@Beta')
})

test('a re-index goes on through a lost connection and names the mod that is gone', async ({
  app,
  agent,
  outside,
}) => {
  outside.replies['GET /workshop/arma_platform.json'] = {
    body: [{ id: 'A1', name: 'Capture', version: '2.0' }],
  }
  const mods = ['A1', 'B2', 'C3'].map(id => ({
    modId: id,
    name: `Mod ${id}`,
    required: id === 'A1',
    version: '1.0',
  }))
  const server = agent.addServer({ id: 'everon', title: 'arma_reforger_pc', gameConfig: { game: { mods } } })
  await app.openServer(server.id, 'Mods')
  await app.rowWith('Mod A1').sees('Outdated')

  agent.refuse('install_mod', 'mod-error', 'No such mod', { when: ({ entity_id }) => entity_id === 'B2' })
  const removal = agent.hold('remove_mod', { when: ({ entity_id }) => entity_id === 'B2', times: 1 })
  await app.press('Reindex mod list')
  await app.press('Yes')
  await agent.received('remove_mod', 2)
  agent.hangUp()
  await app.sees('An error occurred while updating mods')
  await app.sees('Mod B2: B2, v1.0 ([mod-error] No such mod)')
  removal.release()
  expect(server.gameConfig.game).toEqual({
    mods: [
      { modId: 'A1', name: 'Capture', required: true, version: '2.0' },
      { modId: 'C3', name: 'Mod C3', required: false, version: '1.0' },
    ],
  })
  await app.missesText('Outdated')
})

test('an operator installs Oxide and three plug-ins, one of which is refused', async ({
  app,
  agent,
  outside,
}) => {
  const titles = ['Kits', 'Backpacks', 'Vanish']
  outside.replies['GET /workshop/umod_rust.json'] = {
    body: titles.map(title => ({ id: `x-${title}`, title })),
  }
  const server = agent.addServer({ id: 'rust', title: 'rust_pc', state: 'server.stopped' })
  await app.openServer(server.id, 'Mods')
  await app.sees('Plugins unavailable')
  const install = agent.hold('plugin_manager_install')
  await app.press('Install Oxide')
  await agent.received('plugin_manager_install')
  await app.open('/')
  await app.openServer(server.id, 'Mods')
  expect(await app.page.getByRole('button', { name: 'Install Oxide' }).isDisabled()).toBe(true)
  install.release()
  await app.sees('Oxide has been installed')
  await app.page.getByRole('dialog').getByText('Close').click()

  agent.refuse('plugin_manager_set_autoupdate', 'oxide-error', 'Not now', { times: 1 })
  await app.press('Auto-update after game updates')
  await app.sees('Failed to update Oxide auto-update setting: [oxide-error] Not now')
  expect(await app.field('Auto-update after game updates').isChecked()).toBe(false)
  await app.press('Auto-update after game updates')
  await expect.poll(() => app.field('Auto-update after game updates').isChecked()).toBe(true)

  await app.press('Add Plugin')
  const catalogue = app.within('uMod catalog')
  for (const title of titles) await catalogue.rowWith(title).press('Add')
  agent.refuse('install_mod', 'mod-error', 'Broken', { when: ({ name }) => name === 'Backpacks' })
  const first = agent.hold('install_mod', { times: 1 })
  await catalogue.press('Download and install')
  await agent.received('install_mod')
  await catalogue.press('Close')
  expect(await app.page.getByRole('button', { name: 'Uninstall Oxide' }).isDisabled()).toBe(true)
  await app.press('Add Plugin')
  await catalogue.sees('adding')
  first.release()
  await app.sees('Failed to install Backpacks: [mod-error] Broken')
  await app.sees('Installed 2 plugin(s)')
  await catalogue.press('Close')
  await app.sees('2 installed · 3 in catalog')
  expect(orderOf(server)).toEqual(['x-Kits', 'x-Vanish'])
})

test('Project Zomboid items are switched in parts, refreshed and imported', async ({
  app,
  agent,
  outside,
}) => {
  fillCatalogue(outside, { 51: 'Kitchens', 52: 'Backpacks', 53: 'Radio', 54: 'Lamps' }, 'pzomboid')
  const { subitems } = agent.mods
  subitems.set('51', ['Stoves', 'Ovens']).set('52', ['Bags']).set('54', ['Torches'])
  agent.mods.add(51, { title: 'pzomboid', name: 'Kitchens' })
  agent.mods.read(51)
  const server = agent.addServer({
    id: 'knox',
    title: 'pzomboid',
    state: 'server.running',
    record: { mods: [{ mod_id: 51, folder: 'Kitchens', level: 0, server_mod: false }] },
  })
  agent.mods.writesDetailsAsText = true
  await app.openServer(server.id, 'Mods')

  agent.refuse('mod_change', 'mod-error', 'Locked', { times: 1 })
  await app.press('Ovens')
  await app.sees('Failed to update sub-mods: [mod-error] Locked')
  expect(await app.field('Ovens').isChecked()).toBe(true)
  await app.press('Ovens')
  await app.sees('Enabled sub-mods updated (restart required)')
  expect(server.record.mods?.[0]?.metadata).toBe('["Stoves"]')
  server.record.mods![0]!.metadata = '["Ovens"]' // by a colleague
  await expect.poll(() => app.field('Stoves').isChecked()).toBe(false)

  subitems.set('51', ['Stoves', 'Ovens', 'Grills'])
  await app.press('Kitchens')
  await app.press('Refresh metadata')
  await app.sees('1 new mod ID(s) found: Grills. Enable them on this server now?')
  await app.press('Yes')
  await expect.poll(() => server.record.mods?.[0]?.metadata).toBe('["Ovens","Grills"]')

  await app.press('Add Workshop Mod')
  const catalogue = app.within('Mod Management')
  await catalogue.rowWith('Lamps').press('Add')
  await catalogue.press('Download and add mods')
  await app.sees('Lamps installed')
  await catalogue.press('Close')

  await app.press('Share Modlist')
  await app.press('Import Cleartext IDs')
  await app.fill(/Paste Steam Workshop IDs/, '51;53\n52')
  // Until it has taken up what it has downloaded, the agent doesn't know it.
  agent.refuse('mod', 'unknown-mod', undefined, { times: 3, when: ({ entity_id }) => entity_id === 52 })
  await app.press('Import and Add')
  await app.press('Yes')
  await app.sees('Failed to add mod Radio (53): [mod-error] The mod has no subitems')
  await app.sees('1 added, 1 failed (1 skipped)')
  expect(orderOf(server)).toEqual([51, 54, 52])
  await app.page.keyboard.press('Escape')
  await app.sees('Bags') // else the page can't tell what is new

  // Two that are refreshed at once are asked about one after the other.
  subitems.set('54', ['Torches', 'Candles']).set('52', ['Bags', 'Pouches'])
  const answers = agent.hold('notify_update_mod')
  for (const name of ['Lamps', 'Backpacks']) {
    await app.press(name)
    await app.press('Refresh metadata')
  }
  answers.release()
  await app.press('Yes')
  await app.press('Yes')
  await expect
    .poll(() => server.record.mods!.slice(1).map(({ metadata }) => metadata))
    .toEqual(['["Torches","Candles"]', '["Bags","Pouches"]'])
})

test('new parts of a Project Zomboid item are declined, and those chosen before stay on', async ({
  app,
  agent,
}) => {
  agent.mods.subitems.set('51', ['Stoves', 'Ovens'])
  agent.mods.add(51, { title: 'pzomboid' })
  const mod = { mod_id: 51, folder: 'Kitchens', metadata: '["Ovens"]' }
  const server = agent.addServer({ id: 'knox', title: 'pzomboid', record: { mods: [mod] } })
  await app.openServer(server.id, 'Mods')
  await app.sees('No mod IDs yet')
  await app.press('Kitchens')
  await app.press('Refresh metadata')
  await app.sees('1 new mod ID(s) found: Stoves. Enable them on this server now?')
  await app.press('No')
  await app.sees('1 new mod ID(s) left disabled')
  expect(server.record.mods?.[0]?.metadata).toBe('["Ovens"]')
})
