import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startBrowser } from './browser'

let folder: string

/** Answers every command over the pipe, as a browser of this version does. */
const browserOf = (version: number) => `#!${process.execPath}
const { createReadStream, createWriteStream } = require('node:fs')
const toHost = createWriteStream('', { fd: 4 })
createReadStream('', { fd: 3 }).on('data', data => {
  const [{ id }] = String(data).split('\\0').filter(Boolean).map(JSON.parse)
  toHost.write(JSON.stringify({ id, result: { userAgent: 'Mozilla/5.0 Chrome/${version}.0.0.0' } }) + '\\0')
})`

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velmora-browser-'))
  await mkdir(join(folder, 'Old.app', 'Contents', 'MacOS'), { recursive: true })
  await writeFile(join(folder, 'Old.app', 'Contents', 'MacOS', 'Old'), browserOf(119), { mode: 0o755 })
  await writeFile(join(folder, 'other'), '#!/bin/sh\nexit 2', { mode: 0o755 })
  await writeFile(join(folder, 'text'), 'no program')
})
afterAll(() => {
  vi.unstubAllEnvs()
  return rm(folder, { recursive: true })
})

it.runIf(process.platform !== 'win32').each([
  ['missing', /^There is no browser at .*missing\.$/],
  ['.', /is a folder: name the browser's program in it\.$/],
  ['Old.app', /MacOS\/Old is version 119, but the windows need 120 or newer\.$/],
  ['other', /other doesn't answer\. Perhaps it isn't of the Chromium family/],
  ['text', /text can't be started\.$/],
])('says what is wrong with "%s" as a browser', async (name, message) => {
  vi.stubEnv('VELMORA_BROWSER', join(folder, name))
  const options = { name: 'Test', profileDir: join(folder, 'profile'), headless: true }
  await expect(startBrowser(options)).rejects.toThrow(message)
})
