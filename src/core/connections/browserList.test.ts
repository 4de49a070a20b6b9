import { afterEach, expect, it, vi } from 'vitest'
import { openTestPage } from '../stores/testPage'
import { BROWSER_LIST_KEY, readBrowserList } from './browserList'

vi.mock('./passwordSeal', () => ({
  sealPassword: async (password: string) => btoa(password),
  openPassword: async (sealed: string) => atob(sealed),
}))

afterEach(() => vi.unstubAllGlobals())

it.each([
  ['encrypts the passwords of an earlier version as soon as they are read', {}, `sealed:${btoa('secret')}`],
  ['leaves them as they are where the page can not encrypt', { subtle: undefined }, 'secret'],
])('%s', async (_rule, crypto, stored) => {
  const entry = { name: 'a', url: 'ws://a/ws', username: 'root', password: 'secret' }
  const page = openTestPage({ [BROWSER_LIST_KEY]: [entry] })
  vi.stubGlobal('crypto', { subtle: {}, ...crypto })
  expect(await readBrowserList()).toEqual([entry])
  expect(page.read(BROWSER_LIST_KEY)).toEqual([{ ...entry, password: stored }])
})
