/*
 * Checks how a stored configuration is brought together with an agent that answers late, loses
 * replies or is changed by others. The mock keeps what was written apart from what a read shows,
 * so a test can let the agent lag behind its own writes. Each test uses its own server name,
 * because what was saved is remembered by server, even for a later useStoredConfig.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import type { ContestedList } from '@/core/editing/differences'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { useStoredConfig } from './useStoredConfig'

/** What the agent holds and, where that differs, still shows; a test can lose or refuse the answer to a write. */
const agent = vi.hoisted(() => ({
  content: {} as Record<string, unknown>,
  shown: undefined as Record<string, unknown> | undefined,
  answer: {} as object,
}))
vi.mock('@/core/asking/askAgent', () => ({
  async askAgent(_agent: string, action: string, { content }: { content: Record<string, unknown> }) {
    if (action === 'server_gameconfig_read')
      return { status: 'ok', parameters: { content: agent.shown ?? agent.content } }
    // Only an error without mayBeDone counts as refused. With mayBeDone the content is stored
    // although the reply reports an error.
    if (!('error' in agent.answer) || 'mayBeDone' in agent.answer) agent.content = content
    return { status: 'ok', ...agent.answer }
  },
}))

let screen: EffectScope
beforeEach(() => {
  vi.useFakeTimers()
  screen = effectScope()
  // The content isn't reset, so each test sets its own before it opens a server.
  Object.assign(agent, { shown: undefined, answer: {} })
})
afterEach(() => {
  screen.stop()
  vi.useRealTimers()
})

async function open(server: string, mayOverwrite = async (_lists: ContestedList[]) => true) {
  const stored = screen.run(() => useStoredConfig('Alpha', server, mayOverwrite))!
  await stored.load()
  return stored
}
/**
 * Assigns a new document instead of changing the loaded one in place.
 */
const edit = ({ config }: Awaited<ReturnType<typeof open>>, changes: GameConfigDocument) =>
  (config.value = { ...config.value, ...changes })

it('an agent that shows the old values for some seconds more brings none of them back', async () => {
  const before = (agent.content = { seed: 1, pve: false, slots: 8, added: undefined })
  const stored = await open('late')
  // From here reads show seed 1 and no added text, whatever is written.
  agent.shown = before
  edit(stored, { seed: 2, added: 'x' })
  await stored.save()
  // The second save must still carry "x" from the first, though the agent doesn't show it yet.
  edit(stored, { seed: 3 })
  await stored.save()
  expect(agent.content).toEqual({ ...before, seed: 3, added: 'x' })

  const again = await open('late') // the tab was left meanwhile
  // Seed 2 is a value saved from here earlier, so it doesn't replace the newer 3; pve true was
  // never written here and is taken over.
  agent.shown = { ...before, seed: 2, pve: true } // the first save has arrived, and somebody else's
  await again.load()
  expect(again.config.value).toEqual({ ...before, seed: 3, pve: true, added: 'x' })

  // Once a read has shown seed 3, the save counts as arrived. A later 1 is then a change by
  // others, although it equals the old value.
  agent.shown = undefined
  await again.load()
  agent.content = { ...agent.content, seed: 1 } // arrived, then changed back by others
  await again.load()
  expect(again.config.value).toMatchObject({ seed: 1 })
})

it('counts what the agent still shows after a minute as its own', async () => {
  agent.content = { seed: 1 }
  const stored = await open('deaf')
  agent.shown = { seed: 1 }
  edit(stored, { seed: 2 })
  await stored.save()
  expect(stored.config.value).toEqual({ seed: 2 })
  // Within the minute the shown 1 passes for a late answer and 2 stays; after it, the 1 is
  // believed.
  await vi.advanceTimersByTimeAsync(60_000)
  await stored.load()
  expect(stored.config.value).toEqual({ seed: 1 })
})

it('finds out by itself whether a save without an answer was carried out', async () => {
  agent.content = { seed: 1 }
  const stored = await open('lost')
  edit(stored, { seed: 2 })
  agent.answer = { status: 'error', error: 'expired', mayBeDone: true }
  await stored.save()
  // The mark goes once a read shows seed 2. With fake timers, waitFor also moves the clock forward
  // at each check.
  await vi.waitFor(() => expect(stored.hasChanges.value).toBe(false))
})

it('asks before it undoes what others have done to a list that was edited here', async () => {
  agent.content = { mods: ['a'], bans: ['x'], name: 'old' }
  const mayOverwrite = vi.fn(async (_lists: ContestedList[]) => false)
  const stored = await open('shared', mayOverwrite)
  // Starting from ["a"], both sides add an entry, so writing this list would drop "theirs".
  edit(stored, { mods: ['a', 'mine'] })
  agent.content = { mods: ['a', 'theirs'], bans: ['x', 'y'], name: 'new' }
  await stored.load() // as after a lost connection
  await stored.save()
  await stored.save() // a no holds for the next one too
  // One call's arguments: a single contested list with the entries that the agent holds. The
  // second save asks the same again.
  const asked = [[{ path: ['mods'], entries: ['a', 'theirs'] }]]
  expect(mayOverwrite.mock.calls).toEqual([asked, asked])
  expect(agent.content).toMatchObject({ mods: ['a', 'theirs'] })

  // This list contains "theirs", so nothing of the others is lost and no third question comes.
  // Their bans and name stay, since neither was edited here.
  edit(stored, { mods: ['a', 'theirs', 'mine'] }) // added by hand
  await stored.save()
  expect(agent.content).toEqual({ mods: ['a', 'theirs', 'mine'], bans: ['x', 'y'], name: 'new' })
  expect(mayOverwrite).toHaveBeenCalledTimes(2)
})
