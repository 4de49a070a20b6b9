/*
 * Checks where downloaded files end up, using a fresh temporary folder for each test and fake
 * transfers whose content is the token itself. Most tests choose a place, save into it and then
 * look at the folder, above all at what is left after a transfer that broke off. The last one uses
 * real external edits, to see that the end of a session cancels its download.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AgentDownload } from '@/bridge/channels'
import { fillByHost } from '../shell/savedFiles'
import { createAgentFiles } from './agentFiles'
import { createExternalEdits } from './externalEdits'

let folder: string
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'velmora-saved-'))))
afterEach(() => rm(folder, { recursive: true }))

/** Fetches what the token says; "broken" breaks off. */
async function* read(token: string) {
  // Comes before the error, so that a broken transfer has already delivered something that must be
  // cleaned up.
  yield token
  if (token === 'broken') throw new Error('The transfer has stalled')
}
/**
 * The two ways mirror the real transfers: `pass` fills a stream for a single chosen file,
 * `download` writes to a path inside a chosen folder.
 */
const pass = ({ token }: AgentDownload, target: Writable) => pipeline(read(token), target)
const download = ({ token }: AgentDownload, path: string) => writeFile(path, read(token))

function chooseNames() {
  const files = createAgentFiles({
    downloads: { download, pass, cancel: () => {}, close: () => {} },
    externalEdits: undefined as never,
    transferPath: undefined as never,
  })
  // Stands in for the save dialog and answers at once with the suggested name in the test's
  // folder.
  const window = { saveFile: async (name: string) => fillByHost(join(folder, name)) } as never
  return {
    choose: async (name: string, isFolder: boolean) =>
      (await files['choose-download-place'](window, name, isFolder))!,
    save: (place: string, name: string, token: string) =>
      files['save-agent-file'](window, { token } as AgentDownload, place, name),
  }
}

it('saves many files in a new folder, and replaces none', async () => {
  const { choose, save } = chooseNames()
  const place = await choose('backup-1', true)
  // Both tokens are saved as `world.zip`. The second finds the name taken and becomes `world
  // (2).zip`, which the last line tells by its content.
  for (const token of ['one', 'two']) expect(await save(place, 'world.zip', token)).toEqual({ success: true })
  expect(await save(place, 'broken.zip', 'broken')).toEqual({
    success: false,
    error: 'The transfer has stalled',
  })
  // The token would transfer well, so it is the name, leading out of the folder, that makes this
  // fail.
  expect(await save(place, '../out.zip', 'x')).toMatchObject({ success: false })
  expect(await readdir(folder)).toEqual(['backup-1'])
  // `broken.zip` is gone, yet the folder stayed, since it still held the two earlier files.
  expect((await readdir(join(folder, 'backup-1'))).sort()).toEqual(['world (2).zip', 'world.zip'])
  expect(await readFile(join(folder, 'backup-1', 'world (2).zip'), 'utf8')).toBe('two')
})

it('saves files whose names this computer may not know, also when they become the same', async () => {
  const { choose, save } = chooseNames()
  const place = await choose('logs', true)
  // The colon and the question mark both turn into `_`, so the second name collides with the first
  // and gets a number. Windows reserves `aux` for a device, whatever the extension, hence the
  // underscore before it.
  for (const name of ['12:30.log', '12?30.log', 'aux.log'])
    expect(await save(place, name, name)).toEqual({ success: true })
  expect((await readdir(join(folder, 'logs'))).sort()).toEqual(['12_30 (2).log', '12_30.log', '_aux.log'])
})

it.each([true, false])('leaves nothing where nothing came (folder: %s)', async isFolder => {
  const { choose, save } = chooseNames()
  const place = await choose('backup', isFolder)
  expect(await save(place, 'world.zip', 'broken')).toMatchObject({ success: false })
  // For a folder this means that the reserved file and then the empty folder itself were removed.
  expect(await readdir(folder)).toEqual([])
  // No place was ever given out under this id.
  expect(await save('elsewhere', 'world.zip', 'x')).toMatchObject({ success: false })
})

it('keeps an older file until the new one is whole', async () => {
  const { choose, save } = chooseNames()
  const text = () => readFile(join(folder, 'server.cfg'), 'utf8')
  await writeFile(join(folder, 'server.cfg'), 'older')
  // Each save has its own choice, because a single file's place is used up by the first attempt,
  // even a failed one.
  expect(await save(await choose('server.cfg', false), 'server.cfg', 'broken')).toMatchObject({
    success: false,
  })
  expect(await text()).toBe('older')
  expect(await save(await choose('server.cfg', false), 'server.cfg', 'new')).toEqual({ success: true })
  expect(await text()).toBe('new')
  // No partly written file stays beside it either.
  expect(await readdir(folder)).toEqual(['server.cfg'])
})

it('fetches nothing for another program once its session has ended, as after a reload of the page', async () => {
  const externalEdits = createExternalEdits({ report() {}, reportWriting() {}, open: async () => {}, folder })
  await externalEdits.prepare('session', null)
  const cancel = vi.fn()
  // Plays a transfer that is still running when the session ends. `findLeft` brings that end
  // about, and the abort has to reach `cancel` with the id of this download before the transfer
  // gives up.
  const download = async () => {
    expect(await externalEdits.findLeft()).toEqual([])
    expect(cancel).toHaveBeenCalledWith('endless')
    // An `AbortError` is answered as canceled, not as a failure with a message.
    throw new DOMException('', 'AbortError')
  }
  const files = createAgentFiles({
    downloads: { download, pass, cancel, close: () => {} },
    externalEdits,
    transferPath: undefined as never,
  })
  const request = { id: 'endless' } as AgentDownload
  expect(await files['edit-agent-file'](undefined as never, request, 'session', 'a.log', {})).toEqual({
    success: false,
    canceled: true,
  })
})
