import initSqlJs from 'sql.js/dist/sql-wasm-inline.js'
import { describe } from 'vitest'
import type { App } from './harness/app'
import { AGENT } from './harness/startState'
import { expect, test } from './harness/test'

const DB = 'mpmissions/dayzOffline.chernarusplus/db'

/** Opens a file in the tree, folder by folder. */
async function openFile(app: App, path: string) {
  for (const name of path.split('/')) await app.page.getByRole('treeitem', { name, exact: true }).click()
}

test('an operator changes what a mission spawns, and sees it in the raw file', async ({ app, agent }) => {
  const type = (name: string, nominal: number) =>
    `<type name="${name}"><nominal>${nominal}</nominal><min>5</min><note>mine</note></type>`
  const text = `<types><!-- weapons -->${type('AKM', 10)}${type('M4A1', 8)}${type('Apple', 60)}</types>`
  const server = agent.addServer({ title: 'dayz_pc', files: { [`${DB}/types.xml`]: text } })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/types.xml`)

  const akm = app.page.getByRole('row').filter({ has: app.page.getByRole('checkbox', { name: 'AKM' }) })
  await akm.getByLabel('Name').fill('Zebra') // moves to the end of the list, and the focus with it
  await akm.getByLabel('Name').press('Tab')
  await app.page.keyboard.type('1.200') // as Germans write it
  await app.page.keyboard.press('Tab')
  await app.fill('Search by name...', 'm4')
  await app.sees('1 items')
  await app.page.getByRole('row', { name: /M4A1/ }).getByRole('button', { name: 'Military' }).click()
  await app.fill('Search by name...', '')

  for (const name of ['M4A1', 'Apple']) await app.page.getByRole('checkbox', { name, exact: true }).check()
  await app.choose('Field', 'Cost')
  await app.page.getByPlaceholder('value').pressSequentially('1.500')
  await app.press('Apply')
  await app.press('Raw')
  await app.page.locator('.monaco-editor').getByText('"Zebra"').waitFor()
  await app.press('Save')
  await app.sees('File updated')
  expect(server.files.text(`${DB}/types.xml`)).toBe(
    `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>
<types>
	<!-- weapons -->
	<type name="Zebra">
		<nominal>1200</nominal>
		<min>5</min>
		<note>mine</note>
	</type>
	<type name="M4A1">
		<nominal>8</nominal>
		<min>5</min>
		<note>mine</note>
		<usage name="Military"/>
		<cost>1500</cost>
	</type>
	<type name="Apple">
		<nominal>60</nominal>
		<min>5</min>
		<note>mine</note>
		<cost>1500</cost>
	</type>
</types>`,
  )
})

test('what is typed in a sorted or searched list reaches the entry that stands there', async ({
  app,
  agent,
}) => {
  const types = Array.from(
    { length: 60 },
    (_, i) => `<type name="T${i}"><nominal>${i}</nominal><min>0</min></type>`,
  )
  const server = agent.addServer({
    title: 'dayz_pc',
    files: { [`${DB}/types.xml`]: `<types>${types.join('')}</types>` },
  })
  const file = () => server.files.text(`${DB}/types.xml`)!.replace(/\s/g, '')
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/types.xml`)
  await app.page.getByRole('row').nth(2).getByLabel('Name').fill('T1_CivSedanDoors_BackLeft_BlackRust')
  const first = app.page.getByRole('row').nth(1)
  const nominal = first.getByLabel('Nominal')
  const place = await nominal.boundingBox()
  await app.press('Nominal') // which makes room for the name only once the pointer has left the list
  await app.secondClick()
  await app.page.locator('[aria-sort="descending"]', { hasText: 'Nominal' }).waitFor()
  await app.press('Nominal')
  await nominal.hover()
  expect(await nominal.boundingBox()).toEqual(place)
  const { keyboard } = app.page
  await first.getByLabel('Nominal').fill('99') // which belongs on the second page
  await keyboard.press('Tab')
  await keyboard.type('5')
  await keyboard.press('Tab')
  await expect.poll(() => first.getByLabel('Name').inputValue()).toBe('T0')

  await app.fill('Search by name...', 'T1')
  await first.getByLabel('Name').fill('Other') // which the search doesn't find
  await keyboard.press('Tab')
  await keyboard.type('77')
  await keyboard.press('Tab')
  await app.sees('11 items')
  await app.page.getByPlaceholder('Search by name...').click()
  await app.sees('10 items')
  await app.press('Save')
  await app.sees('File updated')
  expect(file()).toContain('<typename="T0"><nominal>99</nominal><min>5</min></type>')
  expect(file()).toContain('<typename="Other"><nominal>77</nominal><min>0</min></type>')
  expect(file()).toContain('<typename="T2"><nominal>2</nominal><min>0</min></type>')
})

test('undo reaches no other item, and what was typed counts before its field is left', async ({
  app,
  agent,
}) => {
  const type = (_: unknown, i: number) => `<type name="T${i + 10}"><cost>${i ? 5 : 1}</cost></type>`
  const types = Array.from({ length: 60 }, type).join('')
  const server = agent.addServer({
    title: 'dayz_pc',
    files: { [`${DB}/types.xml`]: `<types>${types}</types>` },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/types.xml`)
  const { keyboard } = app.page
  await app.page.getByLabel('Cost').first().selectText()
  await keyboard.type('5') // as all others have
  await app.press('Name') // turns the list round, so that another item takes over the line
  await app.page.getByRole('checkbox', { name: 'T69' }).waitFor()
  await keyboard.press('Control+z')
  await app.page.getByLabel('Restock').first().selectText()
  await keyboard.type('7')
  await app.open('/settings') // as by a key
  await app.within('Unsaved Changes').press('Cancel')
  await keyboard.type('5') // the caret is still where it was
  await app.press('Save')
  await app.sees('File updated')
  const text = server.files.text(`${DB}/types.xml`)!
  expect(text.match(/<cost>5</g)).toHaveLength(60)
  expect(text).toMatch(/name="T69">\s*<cost>5<\/cost>\s*<restock>75</)
})

test('what the forms of events and spawns do not show survives a change', async ({ app, agent }) => {
  const cargo = ['one', 'two', 'three'].map(preset => `<cargo preset="${preset}"/>`).join('')
  const server = agent.addServer({
    title: 'dayz_pc',
    files: {
      [`${DB}/cfgspawnabletypes.xml`]: `<spawnabletypes><type name="Barrel"><hoarder/>${cargo}</type></spawnabletypes>`,
      [`${DB}/events.xml`]:
        '<events><event name="Bear"><limit>wild</limit><children><c/></children></event></events>',
    },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/cfgspawnabletypes.xml`)
  await app.press('Details of Barrel')
  await app.within('Cargo 2').press('Remove group')
  await app.press('Save')
  await app.sees('File updated')
  expect(server.files.text(`${DB}/cfgspawnabletypes.xml`)).toContain(
    '<hoarder/>\n\t\t<cargo preset="one" chance="1.0"/>\n\t\t<cargo preset="three" chance="1.0"/>\n',
  )

  await openFile(app, 'events.xml')
  await app.press('Add Event')
  const dialog = app.within('Add New Event')
  await dialog.fill('Event Name *', ' Bear ')
  await dialog.press('Add')
  await dialog.sees('Name already exists')
  await dialog.fill('Event Name *', 'Wolf')
  await dialog.press('Add')
  await app.press('Details of Bear')
  await app.choose(/Position/, 'player')
  await app.press('Save')
  await expect
    .poll(() => server.files.text(`${DB}/events.xml`))
    .toContain(
      '<limit>wild</limit>\n\t\t<children>\n\t\t\t<c/>\n\t\t</children>\n\t\t<position>player</position>',
    )
  expect(server.files.text(`${DB}/events.xml`)).toContain('<event name="Wolf">\n\t\t<nominal>0</nominal>')
})

test('what is half typed stays while the list is scrolled', async ({ app, agent }) => {
  const entries = (tag: string) =>
    Array.from({ length: 300 }, (_, at) => `<${tag} name="Bear${at + 100}"/>`).join('')
  const files = {
    [`${DB}/cfgspawnabletypes.xml`]: `<spawnabletypes>${entries('type')}</spawnabletypes>`,
    [`${DB}/events.xml`]: `<events>${entries('event')}</events>`,
    [`${DB}/types.xml`]: `<types>${entries('type')}</types>`,
  }
  const server = agent.addServer({ title: 'dayz_pc', files })
  await app.openServer(server.id, 'Files')
  await openFile(app, DB)
  for (const path of Object.keys(files)) {
    await openFile(app, path.slice(DB.length + 1))
    const name = app.page.getByRole('textbox', { name: 'Name', exact: true }).nth(5)
    await expect.poll(() => name.inputValue()).toBe('Bear105')
    await name.click()
    await app.page.keyboard.press('End')
    await app.page.keyboard.type('_Po')
    for (const way of [1, -1]) {
      const before = await name.boundingBox()
      await app.page.mouse.wheel(0, way * 1_500)
      await expect.poll(() => name.boundingBox()).not.toEqual(before)
    }
    await app.page.keyboard.type('lar')
    await app.press('Save')
    await expect.poll(() => server.files.text(path)).toContain('name="Bear105_Polar"')
    await app.page.getByRole('button', { name: 'Save', exact: true }).click({ trial: true }) // once it is saved
  }
})

test('Tab leads to no field that lies beneath the head or the columns that stay', async ({ app, agent }) => {
  const types = Array.from(
    { length: 40 },
    (_, i) => `<type name="CivSedanDoors_BackLeft_BlackRust_${i + 10}"/>`,
  )
  const server = agent.addServer({
    title: 'dayz_pc',
    files: { [`${DB}/types.xml`]: `<types>${types.join('')}</types>` },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/types.xml`)
  const { page } = app
  await page.locator('div:has(> table)').evaluate(list => (list.scrollTop = 230)) // 15 is beneath the head
  await page.getByRole('row', { name: /_17/ }).getByLabel('Name').click()
  const isInSight = () =>
    page.evaluate(() => {
      const { left, right, top, bottom } = document.activeElement!.getBoundingClientRect()
      const ends = [left + 3, right - 3].map(x => document.elementFromPoint(x, (top + bottom) / 2))
      return ends.every(end => end === document.activeElement)
    })
  for (let count = 0; count < 60; count++) {
    await page.keyboard.press('Shift+Tab')
    await expect.poll(isInSight, { interval: 10 }).toBe(true)
  }
})

test('a double click that deletes the ticked classes changes none that comes under the pointer', async ({
  app,
  agent,
}) => {
  const types = Array.from({ length: 40 }, (_, i) => `<type name="AKM_${i + 10}"><usage name="Town"/></type>`)
  const server = agent.addServer({
    title: 'dayz_pc',
    files: { [`${DB}/types.xml`]: `<types>${types.join('')}</types>` },
  })
  await app.page.setViewportSize({ width: 1024, height: 768 })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/types.xml`)
  await app.page.getByRole('row').nth(1).getByRole('checkbox').check()
  await app.page.locator('div:has(> table)').evaluate(list => (list.scrollLeft = 600)) // to the usages
  await app.press('Delete Selected')
  await app.secondClick()
  await app.press('Save')
  const text = () => server.files.text(`${DB}/types.xml`)
  await expect.poll(text).not.toContain('AKM_10')
  expect(text()?.match(/<usage/g)).toHaveLength(39)
})

test('what is half typed stays when another window writes the file', async ({ app, agent }) => {
  const filepath = `${DB}/globals.xml`
  const text = (max: number) => `<variables><var name="ZombieMaxCount" type="0" value="${max}"/></variables>`
  const server = agent.addServer({ title: 'dayz_pc', files: { [filepath]: text(1000) } })
  await app.openServer(server.id, 'Files')
  await openFile(app, filepath)
  await app.field('ZombieMaxCount').selectText()
  await app.page.keyboard.type('12')
  server.files.write(filepath, text(500))
  await app.page.evaluate(written => new BroadcastChannel('files-written').postMessage(written), {
    agent: AGENT,
    server: server.id,
    filepath,
  })
  await app.page.getByRole('button', { name: 'Save' }).and(app.page.locator('.btn-primary')).waitFor()
  await app.page.keyboard.type('00')
  await app.press('Save')
  await app.press('Yes') // it has changed on the server
  await expect.poll(() => server.files.text(filepath)).toContain('value="1200"')
})

test('a form of many events or spawns shows its fields wherever it is scrolled to, also after a search', async ({
  app,
  agent,
}) => {
  const entries = (tag: string) =>
    Array.from({ length: 300 }, (_, at) => `<${tag} name="${at % 3 ? 'Bear' : 'Wolf'}${at}"/>`).join('')
  const server = agent.addServer({
    title: 'dayz_pc',
    files: {
      [`${DB}/events.xml`]: `<events>${entries('event')}</events>`,
      [`${DB}/cfgspawnabletypes.xml`]: `<spawnabletypes>${entries('type')}</spawnabletypes>`,
    },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, DB)
  for (const [file, search] of [
    ['events.xml', 'Search events...'],
    ['cfgspawnabletypes.xml', 'Search item class...'],
  ] as const) {
    await openFile(app, file)
    const names = app.page.getByRole('textbox', { name: 'Name', exact: true })
    const { x, y } = (await names.nth(5).boundingBox())!
    const hasFieldsThere = () =>
      app.page.evaluate(
        point =>
          !!document
            .elementFromPoint(...point)
            ?.closest('tr, article')
            ?.querySelector('input'),
        [x, y] as const,
      )

    await app.page.getByRole('button', { name: /^Add (Type|Event)$/ }).focus()
    await app.page.keyboard.press('Shift+Tab')
    const nameAtFocus = () =>
      app.page.evaluate(() => document.activeElement?.closest('tr, article')?.querySelector('input')?.value)
    await expect.poll(nameAtFocus).toBe('Bear299')

    await app.fill(search, 'Bear')
    await app.page.mouse.move(x, y)
    await app.page.mouse.wheel(0, 4_000)
    await expect.poll(hasFieldsThere).toBe(true)
    await app.fill(search, '')
    await expect.poll(hasFieldsThere).toBe(true)
    await app.page.mouse.wheel(0, 20_000)
    await expect.poll(() => names.last().inputValue()).toBe('Bear299')

    await app.fill(search, 'Wolf150')
    const middle = app.page.getByRole('button', { name: 'Details of Wolf150' })
    await middle.click()
    await app.fill(search, 'Bear')
    await app.fill(search, '')
    for (const share of [0.25, 0.5]) {
      await names.first().evaluate((field, share) => {
        const list = field.closest('.overflow-auto')!
        list.scrollTop = list.scrollHeight * share
      }, share)
      await expect.poll(hasFieldsThere).toBe(true)
    }
    await expect.poll(async () => Math.abs((await middle.boundingBox())!.y - y)).toBeLessThan(400)
    await middle.press('Enter') // closes what was open as the search hid it
    await app.page.keyboard.press('Tab')
    expect(await app.page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('Wolf150')
  }
})

test('a broken economy file says why, and is mended as text', async ({ app, agent }) => {
  const server = agent.addServer({
    title: 'dayz_pc',
    files: { [`${DB}/events.xml`]: '<events><event name="Bear"></events>', [`${DB}/economy.xml`]: '<e/>' },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, `${DB}/events.xml`)
  await app.sees(/Failed to parse XML/)
  await openFile(app, 'economy.xml')
  await app.sees('No economy editor available for economy.xml')
})

test('the add-on takes its access to the cloud from the settings of the server', async ({ app, agent }) => {
  const file = 'profiles/pellmark.cfg'
  const text = '{"serverId":"Server-Id","apiKey":"API-Key","debugEnabled":1,"rate":1.50}'
  const environment = { priorityServer: 'cloud-7', priorityApiKey: 'key-7' }
  const server = agent.addServer({ title: 'dayz_pc', record: { environment }, files: { [file]: text } })
  await app.openServer(server.id, 'Files')
  await openFile(app, file)
  await app.sees('Server ID / API Key mismatch')
  await app.press('Copy from Environment')
  await app.missesText('Server ID / API Key mismatch')
  await app.page.getByRole('checkbox', { name: 'Debug Mode' }).uncheck()
  await app.press('Save')
  await app.sees('File updated')
  expect(server.files.text(file)).toBe(
    '{\n\t"serverId": "cloud-7",\n\t"apiKey": "key-7",\n\t"debugEnabled": 0,\n\t"rate": 1.50\n}',
  )
})

test('a live log follows an agent that answers slower than it is asked, and is edited as text', async ({
  app,
  agent,
}) => {
  const file = 'server_console.log'
  const server = agent.addServer({ title: 'dayz_pc', files: { [file]: 'first line\nsecond line' } })
  await app.openServer(server.id, 'Files')
  await openFile(app, file)
  await app.sees('first line')
  agent.delay('read_file', 6_000)
  server.files.append(file, ' ends\nthird line')
  await app.sees('second line ends')
  await app.sees('third line')

  agent.stopTricks()
  await app.press('Raw')
  await app.page.locator('.monaco-editor').getByText('third line').click()
  await app.page.keyboard.press('ControlOrMeta+A')
  await app.page.keyboard.type('emptied')
  await app.press('Save')
  await expect.poll(() => server.files.text(file)).toBe('emptied')
})

test('files that are no text show what is in them', async ({ app, agent }) => {
  const { Database } = await initSqlJs()
  const database = new Database()
  const uid = `${'a'.repeat(43)}=`
  database.run(`CREATE TABLE Players (UID TEXT, Data BLOB); INSERT INTO Players VALUES ('${uid}', x'02')`)
  const archive = Buffer.concat([Buffer.from('mission.sqm\0'), Buffer.alloc(16), Buffer.of(7, 0, 0, 0)])
  const server = agent.addServer({
    title: 'dayz_pc',
    files: {
      'players.db': Buffer.from(database.export()),
      'mission.pbo': archive,
      'motd.txt': Buffer.from('Grüße', 'latin1'),
      'logo.png': Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex'),
      'a.mdmp': Buffer.from('MDMP\0\x01Exception code: 0xC0000005\0PID: 4711\0', 'latin1'),
      'empty.mdmp': '',
      '17.json': '{"current_snapshot":{"files":{"a":1}},"new_snapshot":{"files":{"a":2,"b/c":1}}}',
    },
  })
  await app.openServer(server.id, 'Files')
  await openFile(app, 'players.db')
  await app.press('View Details')
  await app.sees('No items found for this character.')

  await openFile(app, 'motd.txt')
  await app.page.locator('.monaco-editor').click()
  await app.page.keyboard.type('x')
  await app.sees(/isn't written in UTF-8.*"Open Externally"/)

  await openFile(app, 'logo.png')
  await app.sees('This file cannot be displayed')
  await openFile(app, 'mission.pbo')
  await app.sees('mission.sqm')
  await openFile(app, 'a.mdmp')
  await app.sees('STATUS_ACCESS_VIOLATION')
  await openFile(app, 'empty.mdmp')
  await app.sees('This crash dump is empty.')
  await openFile(app, '17.json')
  await app.sees('2 total changes')
})

describe.each([
  ['windows', '\n'],
  ['linux', '\r\n'],
] as const)('on a %s host', (os, lineEnd) => {
  test.override('agentOptions', { os })

  test('what is half typed stays when a save ends, which gives the text other line ends', async ({
    app,
    agent,
  }) => {
    const filepath = `${DB}/globals.xml`
    const variable = (name: string) => `<var name="${name}" type="0" value="1000"/>`
    const text = ['<variables>', variable('ZombieMaxCount'), '</variables>'].join(lineEnd)
    const server = agent.addServer({ title: 'dayz_pc', files: { [filepath]: text } })
    await app.openServer(server.id, 'Files')
    await openFile(app, filepath)
    await app.field('ZombieMaxCount').waitFor()
    const write = agent.hold('write_file', { times: 1 })
    await app.press('Save')
    await agent.received('write_file')
    await app.field('ZombieMaxCount').selectText()
    await app.page.keyboard.type('15')
    write.release()
    await app.sees('File updated')
    await app.page.keyboard.type('00')
    await app.press('Save')
    await expect
      .poll(() => server.files.text(filepath))
      .toContain('name="ZombieMaxCount" type="0" value="1500"')
  })
})
