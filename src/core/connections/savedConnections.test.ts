/*
 * Exercises reading, completing and rewriting the saved agents against an in-memory host. The
 * stubbed `desktopAPI` reads from and writes to `file`, while `storage` stands in for the page's
 * local storage, and both start empty before each test. Cases swap `read` or `write` for a
 * rejecting one to see what a failure leaves untouched, then put it back and try again.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { StoredConnection } from '@/bridge/channels'
import {
  changeSavedConnections,
  checkPasswordIntegrity,
  loadConnections,
  persistConnections,
  savedAgentsUnreadable,
} from './savedConnections'

const entry = (name: string, more: Partial<StoredConnection> = {}): StoredConnection => ({
  name,
  url: `ws://${name}/ws`,
  username: 'root',
  password: 'secret',
  ...more,
})
const complete = (name: string, hierarchy: number) =>
  entry(name, { displayName: name, hierarchy, autoConnect: true })

let file: StoredConnection[]
let writes: number
let storage: Map<string, string>

beforeEach(() => {
  file = []
  writes = 0
  storage = new Map()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    removeItem: (key: string) => storage.delete(key),
  })
  vi.stubGlobal('desktopAPI', {
    connectionsPersist: {
      // A copy, as changes may alter the loaded list in place; sharing it would change `file`
      // without any write.
      read: async () => structuredClone(file),
      async write(list: StoredConnection[]) {
        // Finishing a tick later leaves room for another change to read the old list, if changes
        // didn't take turns.
        await new Promise(done => setTimeout(done))
        file = list
        writes++
      },
    },
  })
  for (const level of ['info', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})

it('completes entries of earlier versions and writes them back once', async () => {
  file = [entry('a'), entry('b', { displayName: '', hierarchy: 7, autoConnect: false })]
  // An empty name and a false `autoConnect` count as present, so only the entry lacking these
  // fields gets defaults.
  const completed = [complete('a', 0), entry('b', { displayName: '', hierarchy: 7, autoConnect: false })]
  // Both loads see the incomplete entry and queue a write, but the second finds the list already
  // completed and skips it.
  expect(await Promise.all([loadConnections(), loadConnections()])).toEqual([completed, completed])
  await changeSavedConnections(() => {}) // waits for all before it
  expect(file).toEqual(completed)
  expect(writes).toBe(1)
})

it('loses no change of several at once', async () => {
  file = [entry('a')]
  await Promise.all([
    loadConnections(),
    changeSavedConnections(list => void list.push(complete('b', 1) as never)),
    changeSavedConnections(list => list.filter(({ name }) => name !== 'a')),
    changeSavedConnections(list => void list.push(complete('c', 2) as never)),
  ])
  expect(file.map(({ name }) => name)).toEqual(['b', 'c'])
})

it('never writes over a list that could not be read', async () => {
  file = [complete('a', 0)]
  const { connectionsPersist } = desktopAPI!
  const { read } = connectionsPersist
  connectionsPersist.read = () => Promise.reject(new Error('locked'))
  await expect(loadConnections()).rejects.toThrow('locked')
  expect(savedAgentsUnreadable.value).toBe(true)
  // Even replacing the whole list reads it first, so the failed read stops it before the write.
  await expect(persistConnections([])).rejects.toThrow('locked')

  connectionsPersist.read = read
  expect(await loadConnections()).toHaveLength(1)
  expect(savedAgentsUnreadable.value).toBe(false)
  expect(writes).toBe(0)
})

it("moves the list of an older installation to the host's file", async () => {
  storage.set('websocketConnections', JSON.stringify([complete('old', 0)]))
  storage.set('websocketConnections_backup', '[]')
  const { connectionsPersist } = desktopAPI!
  const { write } = connectionsPersist
  connectionsPersist.write = () => Promise.reject(new Error('disk full'))
  await expect(changeSavedConnections(() => [])).rejects.toThrow('disk full')
  // The old keys go only after the host has taken the list, so a failed write keeps both for the
  // next attempt.
  expect(storage.size).toBe(2)

  connectionsPersist.write = write
  expect(await loadConnections()).toEqual([complete('old', 0)])
  expect(file).toEqual([complete('old', 0)])
  expect(storage.size).toBe(0)
})

it('names the agents without a password', async () => {
  file = [complete('a', 0), { ...complete('b', 1), displayName: 'Bee', password: ' ' }]
  expect(await checkPasswordIntegrity()).toEqual({
    valid: false,
    issues: [{ name: 'b', displayName: 'Bee', issue: 'Missing or empty password' }],
  })
})
