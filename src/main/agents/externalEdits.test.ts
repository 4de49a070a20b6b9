import type { FSWatcher } from 'node:fs'
import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ExternalEditChange, ExternalEditWriting } from '@/bridge/channels'
import { createExternalEdits } from './externalEdits'

const QUIET_MS = 900 // a change is told 500 ms after the last one

const { watchers } = vi.hoisted(() => ({ watchers: [] as FSWatcher[] }))
vi.mock('node:fs', async importOriginal => {
  const fs = await importOriginal<typeof import('node:fs')>()
  const watch = (...args: Parameters<typeof fs.watch>) => {
    const watcher = fs.watch(...args)
    watchers.push(watcher)
    return watcher
  }
  return { ...fs, watch }
})

let folder: string
let edits: ReturnType<typeof createExternalEdits>
let changes: { path: string; text: string }[]
let isWriting: boolean
const open = vi.fn(async () => {})

beforeEach(async () => {
  vi.clearAllMocks()
  folder = await mkdtemp(join(tmpdir(), 'velmora-edit-test-'))
  changes = []
  isWriting = false
  edits = startManager()
})
afterEach(async () => {
  await edits.cleanupExternalEditSessions()
  await rm(folder, { recursive: true })
})

function startManager(platform: NodeJS.Platform = 'linux') {
  const report = async ({ sessionId, relativePath: path }: ExternalEditChange) => {
    changes.push({ path, text: await take(sessionId, path) })
  }
  const reportWriting = (writing: ExternalEditWriting) => (isWriting = writing.isWriting)
  return createExternalEdits({ report, reportWriting, open, folder, platform })
}

async function take(sessionId: string, path: string) {
  const copy = join(folder, 'taken')
  await edits.take(sessionId, path, copy)
  const text = await readFile(copy, 'utf8')
  await rm(copy)
  return text
}

const put = (text: string) => (path: string) => writeFile(path, text)

async function edit(path: string, text = 'old', options = {}) {
  const { basePath } = await edits.prepare('session', null)
  expect(await edits.add('session', path, put(text), options)).toEqual({ success: true })
  return join(basePath, path)
}

describe('a file that the operator edits', () => {
  it('is told once for a burst of saves and once for a later one', async () => {
    const file = await edit('cfg/server.cfg')
    for (const text of ['a', 'ab', 'abc']) {
      await writeFile(file, text)
      await pause(50)
      expect(isWriting).toBe(true)
    }
    await pause(QUIET_MS)
    expect(isWriting).toBe(false)
    await writeFile(file, 'later')
    await pause(QUIET_MS)
    expect(changes).toEqual([
      { path: 'cfg/server.cfg', text: 'abc' },
      { path: 'cfg/server.cfg', text: 'later' },
    ])
  })

  it('is told for editors that save by renaming, time and again', async () => {
    const file = await edit('server.cfg')
    for (const text of ['first', 'second']) {
      await writeFile(`${file}.swp`, text)
      await rename(file, `${file}~`)
      await rename(`${file}.swp`, file)
      await pause(QUIET_MS)
    }
    expect(changes.map(({ text }) => text)).toEqual(['first', 'second'])
  })

  it('is told at once when the session is about to end', async () => {
    const file = await edit('server.cfg')
    await writeFile(file, 'last moment')
    expect(await edits.findUntold('session')).toEqual([{ sessionId: 'session', relativePath: 'server.cfg' }])
    await pause(QUIET_MS)
    expect(changes).toEqual([])
  })

  it('is not told when the manager writes it, nor after the session has ended', async () => {
    const file = await edit('server.cfg')
    await edits.add('session', 'server.cfg', put('from the agent'), {})
    await pause(QUIET_MS)
    await writeFile(file, 'too late')
    await edits.stop('session')
    await pause(QUIET_MS)
    expect(changes).toEqual([])
  })

  it('keeps what a program writes while the file comes from the server once more', async () => {
    const file = await edit('server.cfg')
    const arrive = async (path: string) => {
      await writeFile(file, 'mine')
      await writeFile(path, 'from the agent')
    }
    expect(await edits.add('session', 'server.cfg', arrive)).toMatchObject({ success: false })
    await pause(QUIET_MS)
    expect(changes).toEqual([{ path: 'server.cfg', text: 'mine' }])
    expect(await readdir(dirname(file))).toEqual(['server.cfg'])
  })

  it('is told under the name that the server has for it, and apart from namesakes', async () => {
    edits = startManager('win32')
    await edit('a\\Server:1.cfg.')
    const file = join(folder, 'session', 'a\\Server_1.cfg')
    expect(await edits.add('session', 'a\\server?1.CFG', put('other'))).toMatchObject({ success: false })
    await writeFile(file, 'new')
    await pause(QUIET_MS)
    expect(changes).toEqual([{ path: 'a\\Server:1.cfg.', text: 'new' }])
    expect(await edits.stop('session')).toEqual({ success: true, left: [file] })
  })
})

describe('paths from the page', () => {
  it.each(['../out.txt', 'a/../../out.txt', '/etc/out.txt', '..', ''])('refuses %j', async path => {
    await edits.prepare('session', null)
    expect(await edits.add('session', path, put('x'), {})).toMatchObject({ success: false })
    await expect(edits.prepare('other', { dirs: [], files: [path] })).rejects.toThrow()
    expect(await readdir(folder)).not.toContain('other')
  })

  it.each(['..', 'a/b', 'a\\b', ''])('refuses the session id %j', async id => {
    await expect(edits.prepare(id, null)).rejects.toThrow()
  })

  it('accepts a way that comes back into the folder', async () => {
    const file = await edit('a/../b.txt')
    expect(await readFile(file, 'utf8')).toBe('old')
  })
})

describe('a folder on Windows', () => {
  it.each(['server.cfg.lnk', 'mods/Server.cfg.URL. ', 'server.cfg.{3050F4D8-98B5-11CF-BB82-00AA00BDCE0B}'])(
    'takes no %s, which would look like settings',
    async path => {
      edits = startManager('win32')
      const { basePath } = await edits.prepare('session', null)
      expect(await edits.add('session', path, put('x'))).toMatchObject({ success: false })
      expect(await readdir(basePath)).toEqual([])
      expect(await edits.add('session', 'start.bat', put('x'))).toEqual({ success: true })
    },
  )
})

describe('opening', () => {
  it.each([
    ['server.cfg', 'hostname=x', 'server.cfg'],
    ['start.sh', 'echo', ''],
    ['START.BAT', 'echo', ''],
    ['setup.exe. ', 'x', ''],
    ['.bat', 'echo', ''],
    ['readme', '#!/bin/sh', ''],
    ['mods/tool.jar', 'PK', 'mods'],
    ['SandboxVars.lua', 'SandboxVars = {}', 'SandboxVars.lua'],
  ])('of %s shows it or its folder, and runs nothing', async (path, text, opened) => {
    for (const options of [{ open: true }, { openWith: true }]) {
      await edit(path, text, options)
      expect(open).toHaveBeenLastCalledWith(join(folder, 'session', opened))
    }
  })

  it.each([{ open: true }, { openWith: true }])(
    'fails where the desktop has no program: %j',
    async options => {
      await edits.prepare('session', null)
      open.mockRejectedValueOnce(new Error('No program'))
      const outcome = await edits.add('session', 'server.cfg', put('x'), options)
      expect(outcome).toEqual({ success: false, error: 'No program' })
    },
  )

  it('needs a session', async () => {
    const missing = { success: false, error: 'Session not found' }
    expect(await edits.openSession('none')).toEqual(missing)
    expect(await edits.add('none', 'a', put(''), {})).toEqual(missing)
    expect(await edits.stop('none')).toEqual({ success: true, left: [] })
  })
})

describe('a copy', () => {
  /** Nothing is cleaned up, but nobody watches the folder any more: Windows removes none that is watched. */
  async function crash() {
    for (const watcher of watchers.splice(0)) watcher.close()
    await pause(QUIET_MS) // what it has noticed before is told now
  }

  it.each([
    ['at quit', () => edits.cleanupExternalEditSessions()],
    ['after a crash', crash],
  ])('stays %s until the server has its content', async (_when, end) => {
    const file = await edit('server.cfg')
    await edits.add('session', 'other.cfg', put('untouched'))
    await writeFile(file, 'new')
    await end()
    edits = startManager()
    expect(await edits.findLeft()).toEqual([file])
    expect(await readdir(join(folder, 'session'))).toEqual(['server.cfg'])
    expect(await edits.findLeft()).toEqual([file])

    await rm(file)
    expect(await edits.findLeft()).toEqual([])
    expect(await readdir(folder)).toEqual([])
  })

  it('goes once the server has what was taken last, and only then', async () => {
    const file = await edit('server.cfg')
    await writeFile(file, 'first')
    await take('session', 'server.cfg')
    await edits.confirmSynced('session', 'server.cfg')
    await writeFile(file, 'second')
    await take('session', 'server.cfg')
    expect(await startManager().findLeft()).toEqual([file])
    await edits.confirmSynced('session', 'server.cfg')
    expect(await edits.stop('session')).toEqual({ success: true, left: [] })
    expect(await readdir(folder)).toEqual([])
  })

  it('stays when the operator has made it, and goes when an editor did', async () => {
    const file = await edit('server.cfg.bak')
    const mine = join(dirname(file), 'mine.cfg')
    for (const path of [file, mine, `${file}~`]) await writeFile(path, 'new')
    const { left } = await edits.stop('session')
    expect(left.sort()).toEqual([mine, file])
    expect((await readdir(dirname(file))).sort()).toEqual(['mine.cfg', 'server.cfg.bak'])
  })

  it('of another running manager stays', async () => {
    await edit('server.cfg')
    const record = join(folder, 'session.json')
    const { synced } = JSON.parse(await readFile(record, 'utf8'))
    await writeFile(record, JSON.stringify({ pid: process.ppid, synced })) // runs as long as this process
    expect(await startManager().findLeft()).toEqual([])
    expect(await readdir(folder)).toEqual(['session', 'session.json'])
  })

  it('of which nothing is noted stays', async () => {
    const file = await edit('server.cfg')
    await writeFile(join(folder, 'session.json'), '{"pid":')
    expect(await startManager().findLeft()).toEqual([file])
  })
})
