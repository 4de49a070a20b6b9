/*
 * Runs the saved list of browser mode on a test page and checks what lies in storage after a read
 * and which accepted keys outlast a write.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { acceptKey, findAcceptedKey } from '@/bridge/acceptedKeys'
import { openTestPage } from '../stores/testPage'
import { BROWSER_LIST_KEY, readBrowserList, writeBrowserList } from './browserList'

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
  // The row is spread last, so its own `subtle: undefined` replaces the empty object and the page
  // counts as unable to encrypt.
  vi.stubGlobal('crypto', { subtle: {}, ...crypto })
  expect(await readBrowserList()).toEqual([entry])
  expect(page.read(BROWSER_LIST_KEY)).toEqual([{ ...entry, password: stored }])
})

it('forgets the accepted key of an agent that leaves it or moves', async () => {
  openTestPage()
  vi.stubGlobal('crypto', { subtle: {} })
  const write = (url: string) => writeBrowserList([{ name: 'a', url, username: 'root', password: 'secret' }])
  acceptKey('https://a', 'key')
  // Port 443 is the default of `wss:`, so this address and the one looked up below are the same
  // agent; 8443 is another one.
  await write('wss://a:443/ws')
  expect(findAcceptedKey('wss://a/ws')).toBe('key')
  await write('wss://a:8443/ws')
  expect(findAcceptedKey('wss://a/ws')).toBeUndefined()
})
