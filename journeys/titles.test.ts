import { expect, test } from './harness/test'

const installed = (agent: { titles: { installed: { title: string }[] } }, id: string) =>
  agent.titles.installed.find(({ title }) => title === id)

test('an operator downloads a branch, and hears how it ended', async ({ app, agent }) => {
  await app.openAgent('titles')
  await app.fill('Search by title name or ID...', 'valheim')
  await app.press('Actions: Valheim (public-test)')
  await app.press('Download')
  await app.sees('Valheim (public-test) download')
  await app.sees('Valheim (public-test) downloaded')
  expect(installed(agent, 'valheim|public-test')).toMatchObject({ downloaded: true })

  agent.pace.workMs = 3_000
  agent.refuse('request_title_manifest', 'expired', '', { times: 1 }) // as without an answer in time
  await app.press('Actions: Valheim')
  await app.press('Download')
  await agent.received('titles_status', agent.requestsFor('titles_status').length + 2)
  expect(await app.page.getByText('Valheim download started').count()).toBe(0)
  void agent.titles.update('valheim')
  await app.sees('Valheim download started')
  await app.openAgent()
  await app.sees('Download History')
  agent.downloads.cancel('title', 'valheim')
  await app.sees('Valheim could not be downloaded') // wherever the operator is by then
})

test('a title is updated, and stays while a server needs it', async ({ app, agent }) => {
  agent.addServer({ title: 'dayz_pc' })
  await app.openAgent('titles')
  const dayz = app.within('DayZ, PC')
  await dayz.press('Actions: DayZ, PC')
  await app.press('Check for updates')
  await app.sees('DayZ, PC does not require an update')

  agent.titles.release('dayz_pc')
  await app.openAgent()
  await app.sees('Download History')
  await app.openAgent('titles')
  await dayz.sees('Update available')
  agent.refuse('request_title_manifest', 'steam-error', 'Steam is away', { times: 1 })
  await dayz.press('Actions: DayZ, PC')
  await app.press('Check for updates')
  await app.sees('DayZ, PC could not be downloaded')
  await app.sees('[steam-error] Steam is away')
  agent.titles.beginsLate = true
  await dayz.press('Actions: DayZ, PC')
  await app.press('Check for updates')
  await app.sees('DayZ, PC downloaded')
  await dayz.missesText('Update available')
  await dayz.sees('Version Id: 15291705')

  await dayz.press('Actions: DayZ, PC')
  await app.press('Remove')
  await app.sees('DayZ, PC can not be deleted, it is currently in use')

  for (const outcome of ['Rust, PC deleted', 'It may have done it all the same.']) {
    agent.titles.install('rust_pc')
    await app.within('Rust, PC').sees('Ready')
    await app.press('Actions: Rust, PC')
    await app.press('Remove')
    await app.sees(outcome)
    await app.within('Rust, PC').missesText('Ready')
    agent.loseAnswer('title_remove')
  }
  await app.page.getByRole('alert').getByText('Remove', { exact: true }).waitFor()
})

test('an update that breaks off has failed, also where the list knows no newer build', async ({
  app,
  agent,
}) => {
  await app.openAgent('titles')
  await app.sees('DayZ, PC')
  agent.titles.release('dayz_pc')
  agent.pace.workMs = 2_500
  await app.press('Actions: DayZ, PC')
  await app.press('Check for updates')
  await expect.poll(() => agent.downloads.running.length).toBe(1)
  await agent.received('titles_status', agent.requestsFor('titles_status').length + 2)
  agent.downloads.cancel('title', 'dayz_pc')
  await app.sees('DayZ, PC could not be downloaded')
})

test('a list that could not be read can be asked for again', async ({ app, agent }) => {
  agent.refuse('proxy', 'proxy-error', 'The catalogue is away', { when: ({ action }) => action === 'titles' })
  await app.openAgent('titles')
  await app.sees('The catalogue is away')
  agent.stopTricks()
  await app.press('Try again')
  await app.sees('DayZ, PC')

  // Without its state a title would look as if it was not installed.
  agent.refuse('titles_status', 'title-error', 'The repository is away')
  await app.openAgent()
  await app.sees('Download History')
  await app.openAgent('titles')
  await app.sees('The repository is away')
  await app.missesText('DayZ, PC')
  agent.stopTricks()
  await app.within('DayZ, PC').sees('Ready')
})

test("a title's mods are compared with the workshop, which answers later", async ({ app, agent }) => {
  agent.mods.add(1559212036, { name: 'CF' })
  agent.mods.add(7, { name: 'Old maps' })
  agent.mods.outdated.add('1559212036')
  await app.openAgent('titles')
  await app.press('Actions: DayZ, PC')
  await app.press('Explore mods')
  const cf = app.within('CF')
  await cf.press('Actions: CF')
  await app.press('Query Workshop')
  await app.sees('Workshop update found for mod 1559212036')
  await cf.sees('Update found')
  await cf.sees('Version: 2')

  agent.refuse('mod_rebuild', 'mod-error', 'The disk is full')
  await app.press('Actions: Old maps')
  await app.press('Force Re-download')
  await app.sees('Old maps could not be rebuilt')
  await app.page.keyboard.press('Escape')
  await app.missesText('Old maps')

  await app.openAgent('mods/steam/dayz_pc')
  await app.sees('Old maps')
  await app.openAgent('mods/steam/squad') // from address to address
  await app.sees(/does not support modding/)
})
