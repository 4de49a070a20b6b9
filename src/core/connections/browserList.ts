import { keepKeysOf } from '@/bridge/acceptedKeys'
import type { StoredConnection } from '@/bridge/channels'
import { canEncrypt } from '../values/canEncrypt'
import { tellOfSavedList } from './savedListNotices'
import { openPassword, sealPassword } from './passwordSeal'

/** The saved agents of browser mode, in the page's local storage. */
export const BROWSER_LIST_KEY = 'websocketConnections'

const SEALED = 'sealed:'

const isPlain = ({ password }: StoredConnection) => !!password && !password.startsWith(SEALED)

/**
 * Entries as they lie in storage: the passwords encrypted. Those written by earlier versions are plain. A damaged list is
 * kept under another name and counts as none.
 */
function readStored(): StoredConnection[] {
  const text = localStorage.getItem(BROWSER_LIST_KEY) ?? '[]'
  try {
    const list: unknown = JSON.parse(text)
    if (Array.isArray(list)) return list
  } catch {
    // not even JSON
  }
  const aside = `${BROWSER_LIST_KEY}.damaged-${new Date().toISOString()}`
  localStorage.setItem(aside, text)
  localStorage.removeItem(BROWSER_LIST_KEY)
  console.warn('[ws] The list of saved agents is damaged and was kept as', aside)
  void tellOfSavedList({ notice: 'damaged', keptAs: aside })
  return []
}

/** Encrypts what an earlier version has left plain, where the page can. */
export async function readBrowserList(): Promise<StoredConnection[]> {
  const stored = readStored()
  const list = await Promise.all(
    stored.map(async entry =>
      entry.password?.startsWith(SEALED)
        ? { ...entry, password: await openPassword(entry.password.slice(SEALED.length)) }
        : entry,
    ),
  )
  if (canEncrypt() && stored.some(isPlain))
    await writeBrowserList(list).catch(cause => console.warn('[ws] Passwords stay unencrypted:', cause))
  return list
}

/** A password that couldn't be opened arrives empty; what is stored for it stays until a new one is set. */
export async function writeBrowserList(list: StoredConnection[]): Promise<void> {
  const unopened = new Map(
    readStored()
      .filter(entry => entry.password?.startsWith(SEALED))
      .map(entry => [entry.name, entry.password]),
  )
  const sealed = await Promise.all(
    list.map(async entry => ({
      ...entry,
      password: entry.password
        ? SEALED + (await sealPassword(entry.password))
        : (unopened.get(entry.name) ?? ''),
    })),
  )
  localStorage.setItem(BROWSER_LIST_KEY, JSON.stringify(sealed))
  keepKeysOf(list.map(({ url }) => url))
}
