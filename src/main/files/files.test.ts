import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { clearHalfWritten, temporaryNameFor } from './files'

it('clears what killed managers were writing, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-half-'))
  const current = temporaryNameFor('page-storage.json')
  const killed = current.replace(`.${process.pid}.`, '.4194303.')
  const older = current.replace(`.${process.pid}.`, '.')
  for (const name of [current, killed, older, 'connections.json', 'notes.tmp'])
    await writeFile(join(folder, name), 'secret')
  await clearHalfWritten(folder)
  expect((await readdir(folder)).sort()).toEqual(['connections.json', 'notes.tmp', current].sort())
  await rm(folder, { recursive: true })
})

it('writes long names under shorter ones', () => {
  const name = temporaryNameFor(`/srv/${'字'.repeat(84)}`).slice('/srv/'.length)
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(255)
})
