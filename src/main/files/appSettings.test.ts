import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createAppSettings } from './appSettings'

let folder: string
let path: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velmora-settings-'))
  path = join(folder, 'app-settings.json')
})
afterEach(() => rm(folder, { recursive: true }))

it.each(['{ "setupCompleted": tr', '[1]', 'null', '"text"'])('%s counts as no settings', async content => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  await writeFile(path, content)
  const settings = createAppSettings(path)
  expect(settings.readAppSettings()).toEqual({})
  expect(warn).toHaveBeenCalledWith('[appSettingsStore] readAppSettings failed:', expect.any(Error))

  settings.mergeAppSettings({ operatingRegion: 'world' })
  expect(await readFile(path, 'utf8')).toBe('{\n  "operatingRegion": "world"\n}')
})

it('keeps the old file and nothing else when a change can not be written', async () => {
  const settings = createAppSettings(path)
  settings.mergeAppSettings({ setupCompleted: true })
  const circular: Record<string, unknown> = {}
  circular.self = circular
  expect(() => settings.mergeAppSettings({ windowBounds: circular })).toThrow()
  expect(settings.readAppSettings()).toEqual({ setupCompleted: true })
  expect(await readdir(folder)).toEqual(['app-settings.json'])
})
