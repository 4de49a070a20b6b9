/*
 * Drives the editing state of a configuration against a mocked agent whose writes stay open until
 * the test ends them. A test opens a server with given content, edits it, starts a save and may
 * edit further or change the agent's content before the write finishes. It then looks at the
 * history, the mark for unsaved changes, the save status and what the agent holds. Timers are
 * fake, so the pause before a write passes only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { getGameConfigSchema } from './schemas/schemas'
import { useGameConfigState } from './useGameConfigState'

/** What the agent holds; a test can change it and hold writes back. */
const agent = vi.hoisted(() => ({
  content: undefined as unknown,
  finishWrite: undefined as undefined | ((status: 'ok' | 'error') => void),
}))
// Vitest lifts this call above the imports, which is why `agent` has to come from vi.hoisted.
vi.mock('@/core/asking/askAgent', () => ({
  async askAgent(_agent: string, action: string, { content }: { content?: unknown }) {
    if (action === 'server_gameconfig_read') return { status: 'ok', parameters: { content: agent.content } }
    // The write hangs here until a test calls finishWrite, which leaves room for edits during a
    // save.
    const status = await new Promise(resolve => (agent.finishWrite = resolve))
    if (status === 'ok') agent.content = content
    return { status, error: 'disk-full', details: '' }
  },
}))

let screen: EffectScope
let servers = 0
beforeEach(() => {
  vi.useFakeTimers()
  screen = effectScope()
})
afterEach(() => {
  // Stopped before the real timers return, so the state's cleanup clears its status timer on the
  // clock that set it.
  screen.stop()
  vi.useRealTimers()
})

async function open(title: string, content: unknown) {
  agent.content = content
  const schema = getGameConfigSchema(title)
  const server = `server-${++servers}` // what was saved on one doesn't concern the next
  // The scope gives onScopeDispose something to attach to. The last argument answers yes to every
  // question about overwriting a list.
  const state = screen.run(() => useGameConfigState('Alpha', server, schema, async () => true))!
  await state.loadConfig()
  return state
}

/** Up to where the agent has the request; `finish` lets it answer. */
async function startSave(state: Awaited<ReturnType<typeof open>>) {
  const saved = state.saveConfig()
  // Matches the pause of 500 ms before a write; with less, finishWrite wouldn't be this save's
  // yet.
  await vi.advanceTimersByTimeAsync(500)
  // A function comes back instead of the promise itself, since awaiting startSave would otherwise
  // wait for a write that nobody has finished.
  return (status: 'ok' | 'error') => {
    agent.finishWrite!(status)
    return saved
  }
}

it('goes back fifty changes, and forth again until the next change', async () => {
  const state = await open('rust_pc', { 'server.seed': 0 })
  // Makes 51 changes, one more than the history holds: the step from 0 to 1 drops out, so undoing
  // ends at 1.
  for (let seed = 1; seed <= 51; seed++) state.setValue('server.seed', seed)
  state.setValue('server.seed', 51) // no change
  for (let step = 0; step < 60; step++) state.undo()
  expect(state.config.value).toEqual({ 'server.seed': 1 })
  state.redo()
  expect(state.config.value).toEqual({ 'server.seed': 2 })
  // A new change after an undo empties the list for redo; the absent key then counts as one more
  // step to undo.
  state.removeKey('server.seed')
  expect([state.canRedo.value, state.config.value]).toEqual([false, {}])
  state.undo()
  expect(state.config.value).toEqual({ 'server.seed': 2 })
})

// Each undo puts back the very document from before the change, so the removed key returns to its
// old place instead of the end.
it('a removed key that comes back leaves nothing to save', async () => {
  const state = await open('dayz_pc', { disable3rdPerson: 1, hostname: 'Velmora' })
  state.setValue('thirdPersonView', 0)
  state.removeKey('disable3rdPerson')
  state.undo()
  state.undo()
  expect(state.hasChanges.value).toBe(false)
})

it('what is edited during a save stays unsaved and can be undone; what was saved can not', async () => {
  const state = await open('rust_pc', { 'server.seed': 1, 'server.pve': false })
  state.setValue('server.seed', 2)
  const finish = await startSave(state)
  // Made after saveConfig has noted which changes the write covers, so it is neither written nor
  // dropped from the history.
  state.setValue('server.pve', true)
  await finish('ok')
  expect(agent.content).toEqual({ 'server.seed': 2, 'server.pve': false })
  expect([state.hasChanges.value, state.saveStatus.value]).toEqual([true, 'saved'])
  state.undo()
  // Finds an empty history and does nothing, because the seed's change left it with the save.
  state.undo()
  expect([state.hasChanges.value, state.canRedo.value]).toEqual([false, true])
})

it('a change that is undone during its save can be redone', async () => {
  const state = await open('rust_pc', { 'server.seed': 1 })
  state.setValue('server.seed', 2)
  const finish = await startSave(state)
  // Moves the change from the history to the redo list during the write. The save drops from each
  // list only what stood in that same list at its start, so the change survives there.
  state.undo()
  await finish('ok')
  expect(state.hasChanges.value).toBe(true)
  state.redo()
  expect(state.hasChanges.value).toBe(false)
})

it('judges the value that a field was left with, until it changes', async () => {
  const state = await open('rust_pc', { 'server.maxplayers': 100 })
  state.setValue('server.maxplayers', 900)
  // Setting a value doesn't judge it; only validateValue notes 900 as a value that the field was
  // left with.
  expect(state.validationErrors.value).toEqual({})
  state.validateValue('server.maxplayers')
  expect(state.validationErrors.value).toEqual({ 'server.maxplayers': ['Must be at most 500'] })
  // The value is 100 again and no longer equals the noted 900, so the fault disappears without
  // being cleared.
  state.undo()
  expect(state.validationErrors.value).toEqual({})
})

it('a refused save changes nothing, and an earlier success does not wipe its mark', async () => {
  const state = await open('rust_pc', { 'server.seed': 1 })
  await (
    await startSave(state)
  )('ok')
  state.setValue('server.seed', 2)
  await (
    await startSave(state)
  )('error')
  // Well past the 3 seconds after which the first save would have set the status to idle; the
  // second save cancelled that timer.
  await vi.advanceTimersByTimeAsync(10_000)
  expect([state.saveStatus.value, state.hasChanges.value, state.canUndo.value]).toEqual(['error', true, true])
})

it("takes the agent's list of mods over before it writes, unless the operator changed it", async () => {
  const [old, fresh, own] = [[{ modId: 'A' }], [{ modId: 'B' }], [{ modId: 'C' }]]
  const motd = 'Two\nlines' // go back as they came, since nobody edits them
  const state = await open('arma_reforger_pc', { motd, game: { name: 'Everon', mods: old } })
  state.setValue('game.name', 'Arland')
  // The agent's mods change while only the name is edited here, so the write has to join the new
  // name with the fresh list.
  agent.content = { motd, game: { name: 'Everon', mods: fresh } }
  await (
    await startSave(state)
  )('ok')
  expect(agent.content).toEqual({ motd, game: { name: 'Arland', mods: fresh } })
  expect(state.hasChanges.value).toBe(false)

  // Hands over a whole document: motd is missing from it and so goes from the agent too, and the
  // mods now count as the operator's own.
  state.replaceConfig({ game: { name: 'Arland', mods: own } })
  await (
    await startSave(state)
  )('ok')
  expect(agent.content).toEqual({ game: { name: 'Arland', mods: own } })
})

it('undoes nothing that others have saved since', async () => {
  const state = await open('rust_pc', { 'server.seed': 1, 'server.pve': false })
  state.setValue('server.seed', 2)
  // Somebody else switches server.pve after it was loaded; writing the whole loaded document would
  // set it back to false.
  agent.content = { 'server.seed': 1, 'server.pve': true }
  await (
    await startSave(state)
  )('ok')
  expect(agent.content).toEqual({ 'server.seed': 2, 'server.pve': true })
  expect(state.hasChanges.value).toBe(false)
})

it('saves nothing while the agent answers without its list of mods', async () => {
  const state = await open('arma_reforger_pc', { game: { mods: [] } })
  state.setValue('game.name', 'Arland')
  agent.content = 'busy'
  // Awaited directly, without startSave, because no write is expected: one would hang and the test
  // would time out.
  const saved = state.saveConfig()
  await vi.advanceTimersByTimeAsync(500)
  await saved
  expect([agent.content, state.saveStatus.value]).toEqual(['busy', 'error'])
})
