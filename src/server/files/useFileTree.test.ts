import { effectScope } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { useFileTree } from './useFileTree'

const listFolder = vi.hoisted(() => vi.fn())
vi.mock('@/core/servers/listFolder', () => ({ listFolder }))

const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('reads a folder again that the agent was too slow for, although it refuses another one', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  const entry = (path: string, isFolder: boolean) => ({ name: path, path, isFolder, entries: [] })
  const slow = { status: 'error', error: 'expired', details: '' }
  const answers: Record<string, object[]> = {
    top: [{ status: 'ok', entries: [entry('locked', true), entry('slow', true)] }],
    locked: [{ status: 'error', error: 'no-right', details: '' }],
    slow: [slow, { status: 'ok', entries: [entry('a.txt', false)] }],
  }
  listFolder.mockImplementation(async (_agent, _server, { root = 'top' }) => answers[root]!.shift())
  const { tree } = scope.run(() => useFileTree('fra', 'dayz'))!
  await vi.advanceTimersByTimeAsync(5_000)
  expect(tree.value).toMatchObject([
    { name: 'locked', state: 'failed' },
    { name: 'slow', children: [{ name: 'a.txt' }] },
  ])
})
