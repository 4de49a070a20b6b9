/*
 * Checks the saved agent list on real files in a temporary folder, with a keyring held in memory
 * and one that is unavailable. A restart is played by creating a second object over the same path,
 * so what that one returns must come from the file.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryKeyring } from '../../../simulator/services/keyring'
import { noKeyring } from '../../../simulator/userData'
import { createConnectionsFile } from './connectionsFile'
import { createStoredSecrets } from '../files/storedSecrets'

let folder: string
let path: string
const keyring = createStoredSecrets(memoryKeyring())

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = await mkdtemp(join(tmpdir(), 'velmora-connections-'))
  path = join(folder, 'connections.json')
})
afterEach(async () => {
  vi.restoreAllMocks()
  await rm(folder, { recursive: true, maxRetries: 5 }) // a list that was read may just be encrypted
})

const agent = (name: string, password = 'pass word') => ({
  name,
  url: 'wss://agent:4433/ws',
  username: 'op',
  password,
})

it('keeps the list over a restart, with passwords that only the keyring opens', async () => {
  const list = [agent('a'), { ...agent('b'), displayName: 'Second', autoConnect: false }]
  await createConnectionsFile(path, keyring).write(list)

  expect(await createConnectionsFile(path, keyring).read()).toEqual(list)
  expect(await readFile(path, 'utf8')).not.toContain('pass word')
  // Group and others may have no rights: 0o600 gives 0 here, 0o644 would give 0o044. Windows has
  // no such bits.
  if (process.platform !== 'win32') expect((await stat(path)).mode & 0o077).toBe(0)
})

it('encrypts the plain passwords of an older list as soon as it is read', async () => {
  await writeFile(path, JSON.stringify([agent('old'), agent('without', '')]))
  const file = createConnectionsFile(path, keyring)
  const list = await file.read()
  expect(list).toEqual([agent('old'), agent('without', '')])
  // The read gives its answer without waiting for the encryption, which takes its own turn in the
  // queue, so the file has to be polled.
  await expect.poll(() => readFile(path, 'utf8')).not.toContain('pass word')
  expect(await file.read()).toEqual(list)
})

it('tells of plain passwords that no keyring will encrypt', async () => {
  await writeFile(path, JSON.stringify([agent('old')]))
  const tell = vi.fn()
  await createConnectionsFile(path, createStoredSecrets(noKeyring), tell).read()
  await vi.waitFor(() => expect(tell.mock.calls).toEqual([[{ notice: 'unencrypted' }]]))
})

it.each(['still locked', 'unlocked meanwhile'])(
  'keeps a password that the keyring could not open until a new one is set (%s)',
  async lock => {
    const unlocked = createConnectionsFile(path, keyring)
    const locked = createConnectionsFile(path, createStoredSecrets(noKeyring))
    await unlocked.write([agent('a'), agent('b')])

    await locked.read()
    const list = await locked.read()
    expect(list.map(({ password }) => password)).toEqual(['', ''])
    // Both agents have the same password, yet two lines are expected: the log goes by the
    // encrypted text, which differs for each. The second read adds none.
    const unopened = vi.mocked(console.warn).mock.calls.filter(([text]) => /can't be decrypted/.test(text))
    expect(unopened).toHaveLength(2) // once for each password
    const file = lock === 'still locked' ? locked : unlocked
    // The first entry goes back with the empty password that the page got, and must keep the
    // stored one, found by its name. The second is encrypted or, without a keyring, saved plain;
    // either way it reads back as new.
    await file.write([list[0]!, { ...list[1]!, password: 'new' }])
    expect((await unlocked.read()).map(({ password }) => password)).toEqual(['pass word', 'new'])
  },
)

it('writes nothing over a list that cannot be read now', async () => {
  await mkdir(path) // reading a folder fails for every user, root too
  const file = createConnectionsFile(path, keyring)
  await expect(file.read()).rejects.toThrow('could not be read')
  // Writing reads the stored list first, so it fails here before anything is replaced.
  await expect(file.write([agent('new')])).rejects.toThrow('could not be read')
  expect((await stat(path)).isDirectory()).toBe(true)
  expect(await readdir(folder)).toEqual(['connections.json'])
})

// Valid JSON that is no array, an array cut short, and an empty file.
it.each(['{"name":"a"}', '[{"name":"a"', ''])(
  'sets aside %j, which is no list, and starts anew',
  async text => {
    await writeFile(path, text)
    const tell = vi.fn()
    const file = createConnectionsFile(path, keyring, tell)
    expect(await file.read()).toEqual([])
    await file.write([agent('new')])

    const [damaged] = (await readdir(folder)).filter(name => name.includes('damaged'))
    expect(await readFile(join(folder, damaged!), 'utf8')).toBe(text)
    // One notice in all: the damaged file is out of the way after the first read, so the write
    // meets no damage.
    expect(tell.mock.calls).toEqual([[{ notice: 'damaged', keptAs: join(folder, damaged!) }]])
    expect(await file.read()).toEqual([agent('new')])
  },
)

it('carries out writes in their order', async () => {
  const file = createConnectionsFile(path, keyring)
  // The writes start without waiting for each other. Each joins the queue as it is called, so the
  // list of four is written last and stays.
  await Promise.all(
    [1, 2, 3, 4].map(count => file.write(Array.from({ length: count }, (_, i) => agent(`${i}`)))),
  )
  expect(await file.read()).toHaveLength(4)
  expect(await readdir(folder)).toEqual(['connections.json'])
})
