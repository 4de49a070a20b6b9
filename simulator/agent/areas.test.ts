/*
 * Sends actions to a running agent through the bare client and checks both the answers and the
 * agent's own records. The tests cover paging through backups, the life of a mod on a server, and
 * partial changes of settings.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type SimulatedAgent, startAgent } from './agent'
import { signIn } from './bareClient'

let agent: SimulatedAgent
let ask: Awaited<ReturnType<typeof signIn>>['ask']
// A new agent for each test keeps servers, mods and backups from carrying over; the short work
// time keeps the waits brief.
beforeEach(async () => {
  agent = await startAgent({ pace: { workMs: 1 } })
  ask = (await signIn(agent)).ask
})
afterEach(() => agent.stop())

it('pages through backups, each page beginning at the cursor', async () => {
  const server = agent.addServer({ files: { 'server.cfg': 'a' } }).id
  for (let count = 0; count < 5; count++) await ask('create_backup', { server })

  type Page = { parameters: { backups: { id: number }[]; data: { to: string | null } } }
  const first = (await ask('query_backups', { server, count: 3 })) as Page
  // Pages overlap by one. Of five backups the first page holds the newest three and `to` names the
  // third; the second page begins with that one and ends with the fifth, so it has three entries
  // although four were asked for.
  const second = (await ask('query_backups', { server, count: 4, from: first.parameters.data.to })) as Page
  expect(second.parameters.backups[0]).toEqual(first.parameters.backups[2])
  expect(second.parameters).toMatchObject({ backups: { length: 3 }, data: { to: null, total_count: 5 } })
})

it('downloads a mod, binds it to a server and keeps the load order whole', async () => {
  const server = agent.addServer()
  expect(await ask('install_mod', { server: server.id, entity_id: 7 })).toMatchObject({ error: 'mod-error' })
  for (const id of [7, 8, 9]) {
    await ask('download_mod', { entity_id: id })
    // Installing was refused above while the mod wasn't downloaded, so the loop waits for that
    // first.
    await expect.poll(() => agent.mods.find(id)?.isDownloaded).toBe(true)
    await ask('install_mod', { server: server.id, entity_id: id, server_mod: false, name: `Mod ${id}` })
  }
  await ask('mod_change', { server: server.id, entity_id: 9, hierarchy: 0, server_mod: false })
  await ask('remove_mod', { server: server.id, entity_id: 7 })
  // Moving 9 to the front gives 9, 7, 8; removing 7 must close the gap, which leaves levels 0 and
  // 1.
  const order = server.record.mods!.map(({ mod_id, level }) => [mod_id, level])
  expect(order).toEqual(expect.arrayContaining([[9, 0], [8, 1]])) // prettier-ignore

  for (const folder of ['@Mod 8', '@Own']) server.files.write(`${folder}/mod.cpp`, '')
  await ask('add_mod', { server: server.id, mod_name: 'own', mod_path: '@Own', server_mod: false })
  // Clearing removes the folder of the downloaded mod but spares the server's own one, and the
  // records of 9, 8 and the own mod stay.
  await ask('server_mods_clear', { server: server.id })
  expect(server.files.files()).toEqual(['@Own/mod.cpp'])
  expect(server.record.mods).toHaveLength(3)
})

it('keeps the settings that a change leaves out', async () => {
  const server = agent.addServer()
  const { ports } = server.record.process!
  const configuration = { launch_params: ['-x'], metadata: '{"human_readable":"East"}' }
  await ask('server_update', { server: server.id, configuration })
  expect(server.record.process).toMatchObject({ launch_params: ['-x'], ports })
  expect(server.record.environment).toMatchObject({ metadata: configuration.metadata, priorityServer: '' })
})
