/*
 * Drives `useFileTree` through a mocked `listFolder`, so that each test decides what the agent
 * answers and when. The first test gives prepared answers and lets fake time pass; the others hold
 * every question open and answer it by its place in the order of asking. That order is what they
 * check, along with the tree: a superfluous question would shift the places or the final count.
 */
import { effectScope } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { withMovedNode, withoutNode } from './fileTree'
import { useFileTree } from './useFileTree'

/**
 * Vitest moves `vi.mock` above the imports, so the mock function has to be hoisted too, or the
 * factory would find it uninitialised.
 */
const listFolder = vi.hoisted(() => vi.fn())
vi.mock('@/core/servers/listFolder', () => ({ listFolder }))

let scope = effectScope()
afterEach(() => {
  scope.stop()
  // A stopped scope runs nothing any more, so each test needs a new one.
  scope = effectScope()
  // `holdQuestions` waits with the real `setImmediate`, which fake timers would hold up.
  vi.useRealTimers()
})

const entry = (path: string, isFolder: boolean) => ({ name: path, path, isFolder, entries: [] })

it('reads a folder again that the agent was too slow for, although it refuses another one', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  const slow = { status: 'error', error: 'expired', details: '' }
  const answers: Record<string, object[]> = {
    top: [{ status: 'ok', entries: [entry('locked', true), entry('slow', true)] }],
    locked: [{ status: 'error', error: 'no-right', details: '' }],
    slow: [slow, { status: 'ok', entries: [entry('a.txt', false)] }],
  }
  // The question for the top has no root. "locked" has a single answer, so asking for it again
  // would yield undefined and break the reading.
  listFolder.mockImplementation(async (_agent, _server, { root = 'top' }) => answers[root]!.shift())
  const { tree } = scope.run(() => useFileTree('fra', 'dayz'))!
  await vi.advanceTimersByTimeAsync(5_000)
  expect(tree.value).toMatchObject([
    { name: 'locked', state: 'failed' },
    { name: 'slow', children: [{ name: 'a.txt' }] },
  ])
})

/** The questions to the agent, which a test answers one by one. */
function holdQuestions() {
  const questions: { root?: string; answer: (...entries: object[]) => Promise<unknown> }[] = []
  listFolder.mockImplementation(
    (_agent, _server, { root }) =>
      new Promise(resolve =>
        questions.push({
          root,
          // Waiting for `setImmediate` lets the pending promises run first, so that follow-up
          // questions are already in the list when this returns.
          answer: async (...entries) => (resolve({ status: 'ok', entries }), await new Promise(setImmediate)),
        }),
      ),
  )
  return questions
}

it('asks again for what the operator has changed meanwhile, and not because a folder came', async () => {
  const questions = holdQuestions()
  const { tree, refresh } = scope.run(() => useFileTree('fra', 'dayz'))!
  const [logs, mods, old] = [entry('logs', true), entry('mods', true), entry('old.txt', false)]
  await questions[0]!.answer(logs, mods, old)

  // Asked as number 3, after the top (0), "logs" (1) and "mods" (2).
  void refresh()
  await questions[1]!.answer(entry('today.log', false)) // in "logs"
  // Both assignments go through the setter and count as changes, unlike the arrival of "logs"
  // above.
  tree.value = withMovedNode(tree.value!, 'mods', { folder: '', name: 'addons' }, '/')
  tree.value = withoutNode(tree.value, 'old.txt', '/')
  await questions[2]!.answer() // "mods", which is gone
  await questions[3]!.answer(logs, mods, old)
  expect(tree.value).toMatchObject([
    { name: 'addons', state: 'loading' },
    { name: 'logs', children: [{ name: 'today.log' }] },
  ])

  // "addons" is asked for because "mods" vanished while it was read, and the whole tree because
  // two changes came after question 3.
  expect(questions.slice(4).map(({ root }) => root)).toEqual(['addons', undefined])
  await questions[4]!.answer(entry('a.pbo', false))
  expect(tree.value).toMatchObject([{ name: 'addons', children: [{ name: 'a.pbo' }] }, { name: 'logs' }])

  await questions[5]!.answer(entry('new.txt', false))
  expect(tree.value).toMatchObject([{ name: 'new.txt' }])
  expect(questions).toHaveLength(6)
})

it('shows the files that come while it reads, without asking again for each', async () => {
  const questions = holdQuestions()
  const { tree, refresh, showWritten } = scope.run(() => useFileTree('fra', 'dayz'))!
  await questions[0]!.answer(entry('mods', true))
  // "mods" is still loading, so the file waits for its answer and brings its folder "new" along.
  showWritten('mods/new/a.pbo')
  await questions[1]!.answer(entry('mods/old.pbo', false))
  const mods = {
    name: 'mods',
    children: [{ name: 'new', children: [{ name: 'a.pbo' }] }, { path: 'mods/old.pbo' }],
  }
  expect(tree.value).toMatchObject([mods])

  void refresh()
  // Shows at once, and is added again to the answer, which lacks it.
  showWritten('b.txt')
  await questions[2]!.answer(entry('a.txt', false))
  expect(tree.value).toMatchObject([{ name: 'a.txt' }, { name: 'b.txt' }])
  expect(questions).toHaveLength(3)
})
