/*
 * Checks when the configuration template is written: only if listings prove that the file is
 * missing. A fake agent answers from `listings` and collects in `written` what it is sent, so each
 * row sets up the folders and then compares both the result and the content.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { textFromBase64 } from '@/core/values/base64'
import { writePellmarkTemplate } from './pellmark'

/** What the agent lists by folder; nothing stands for a refusal. */
const listings = vi.hoisted((): Record<string, object | null | undefined> => ({}))
/**
 * Hoisted because vitest moves the mock above the imports, where ordinary constants don't exist
 * yet.
 */
const written = vi.hoisted((): string[] => [])
vi.mock('@/core/asking/askAgent', () => ({
  askAgent: async (_: string, action: string, { root = '', content = '' }) => {
    if (action === 'write_file') written.push(content)
    const filetree = listings[root]
    // A null listing still gets an "ok", just without a usable tree; only undefined is refused.
    return filetree !== undefined || action === 'write_file'
      ? { status: 'ok', parameters: { filetree } }
      : { status: 'error' }
  },
}))

beforeEach(() => void written.splice(0))

it.each([
  ['the folder is missing', { keys: {} }, undefined, true],
  ['the file is missing', { profiles: {} }, { 'server.log': false }, true],
  ['the file is there', { profiles: {} }, { 'pellmark.cfg': false }, false],
  ['the folder can’t be read', { profiles: {} }, undefined, false],
  ['no list came of the folder', { profiles: {} }, null, false],
  ['nothing can be read', undefined, undefined, false],
])('when %s', async (_, top, profiles, isWritten) => {
  // Undefined values are assigned too, so no listing of an earlier row stays behind.
  Object.assign(listings, { '': top, profiles })
  expect(await writePellmarkTemplate('fra', 'dayz')).toBe(isWritten)
  expect(written.map(content => JSON.parse(textFromBase64(content)).serverId)).toEqual(
    isWritten ? ['Server-Id'] : [],
  )
})
