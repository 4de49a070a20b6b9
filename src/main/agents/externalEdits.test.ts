import { mkdir, mkdtemp, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ExternalEditChange } from '@/bridge/channels'
import { createExternalEdits } from './externalEdits'

const QUIET_MS = 900 // a change is told 500 ms after the last one

let temporaryFolder: string
let edits: ReturnType<typeof createExternalEdits>
let changes: { path: string; text: string }[]
const open = vi.fn(async () => {})

beforeEach(async () => {
  vi.clearAllMocks()
  temporaryFolder = await mkdtemp(join(tmpdir(), 'velmora-edit-test-'))
  changes = []
  edits = startManager()
})
afterEach(async () => {
  await edits.cleanupExternalEditSessions()
  await rm(temporaryFolder, { recursive: true })
})

function startManager() {
  const report = async ({ sessionId, relativePath: path }: ExternalEditChange) => {
    const copy = join(temporaryFolder, 'copy')
    await edits.copyOut(sessionId, path, copy)
    changes.push({ path, text: await readFile(copy, 'utf8') })
    await rm(copy)
  }
  return createExternalEdits({ report, open, temporaryFolder, platform: 'linux' })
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
    }
    await pause(QUIET_MS)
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
    expect(await edits.findUntold('session')).toEqual([
      { sessionId: 'session', relativePath: 'server.cfg', sizeBytes: 11 },
    ])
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
    await expect(stat(file)).rejects.toThrow('ENOENT')
  })
})

describe('paths from the page', () => {
  it.each(['../out.txt', 'a/../../out.txt', '/etc/out.txt', '..', ''])('refuses %j', async path => {
    await edits.prepare('session', null)
    expect(await edits.add('session', path, put('x'), {})).toMatchObject({ success: false })
    await expect(edits.prepare('other', { dirs: [], files: [path] })).rejects.toThrow()
    expect(await readdir(join(temporaryFolder, 'velmora-edit'))).not.toContain('other')
  })

  it.each(['..', 'a/b', 'a\\b', ''])('refuses the session id %j', async id => {
    await expect(edits.prepare(id, null)).rejects.toThrow()
  })

  it('accepts a way that comes back into the folder', async () => {
    const file = await edit('a/../b.txt')
    expect(await readFile(file, 'utf8')).toBe('old')
  })
})

describe('opening', () => {
  it.each([
    ['server.cfg', 'hostname=x', 'server.cfg'],
    ['start.sh', 'echo', ''],
    ['START.BAT', 'echo', ''],
    ['setup.exe. ', 'x', ''],
    ['readme', '#!/bin/sh', ''],
    ['mods/tool.jar', 'PK', 'mods'],
    ['SandboxVars.lua', 'SandboxVars = {}', 'SandboxVars.lua'],
  ])('of %s shows it or its folder, and runs nothing', async (path, text, opened) => {
    for (const options of [{ open: true }, { openWith: true }]) {
      await edit(path, text, options)
      expect(open).toHaveBeenLastCalledWith(join(temporaryFolder, 'velmora-edit', 'session', opened))
    }
  })

  it('needs a session', async () => {
    const missing = { success: false, error: 'Session not found' }
    expect(await edits.openSession('none')).toEqual(missing)
    expect(await edits.add('none', 'a', put(''), {})).toEqual(missing)
    expect(await edits.stop('none')).toEqual({ success: true })
  })
})

describe('at quit', () => {
  it('removes its own sessions and what crashed runs left', async () => {
    await edit('server.cfg')
    await mkdir(join(temporaryFolder, 'velmora-edit', 'left-behind'))
    await edits.cleanupExternalEditSessions()
    expect(await readdir(temporaryFolder)).toEqual([])
  })

  it('leaves the sessions of another running manager', async () => {
    const mine = await edit('server.cfg')
    const base = join(temporaryFolder, 'velmora-edit')
    await writeFile(join(base, `.instance-${process.ppid}`), '') // a process that runs as long as this one
    await mkdir(join(base, 'theirs'))
    await edits.cleanupExternalEditSessions()
    await expect(stat(mine)).rejects.toThrow('ENOENT')
    expect(await readdir(base)).toContain('theirs')
  })
})
