import { spawnSync } from 'node:child_process'
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'

let folder: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velmora-run-'))
  await mkdir(join(folder, 'scripts'))
  for (const file of ['package.json', 'package-lock.json', 'scripts/run.mjs'])
    await cp(file, join(folder, file))
})
afterAll(() => rm(folder, { recursive: true }))

/** Runs a task as if Node.js were this version, without an npm to install packages with. */
function runWith(version: string) {
  const pretend = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } })`
  const args = ['--import', `data:text/javascript,${encodeURIComponent(pretend)}`, 'scripts/run.mjs', 'start']
  return spawnSync(process.execPath, args, { cwd: folder, env: { PATH: folder }, encoding: 'utf8' })
}

it.each(['12.22.9', '18.20.8', '20.18.3', '22.11.0', '23.9.0'])(
  'refuses Node.js %s in a sentence',
  version => {
    const { status, stdout, stderr } = runWith(version)
    expect(stderr).toBe(
      `Velmora Manager doesn't run on Node.js ${version}. ` +
        'It needs 20.19 or a later 20, or 22.13 or a later 22, or 24 or newer.\n',
    )
    expect({ status, stdout }).toEqual({ status: 1, stdout: '' })
  },
)

it.each(['20.19.0', '22.13.1', '24.0.0', '25.1.0'])('begins to install with Node.js %s', version =>
  expect(runWith(version)).toMatchObject({ stdout: 'Installing packages…\n', stderr: '' }),
)
