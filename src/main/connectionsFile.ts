import { readFile, rename } from 'node:fs/promises'
import type { StoredConnection } from '@/bridge/channels'
import { createQueue, isMissing, replaceFile } from './files'
import type { StoredSecrets } from './storedSecrets'

/** An entry in the file. Older files hold plain passwords and no mark. */
type FileEntry = StoredConnection & { isPasswordEncrypted?: true }

/**
 * The saved agent list. It is always written whole, so a list that can't be read now must not be replaced:
 * reading and writing then reject, and the file stays as it is.
 */
export function createConnectionsFile(path: string, secrets: StoredSecrets) {
  const enqueue = createQueue()

  async function readEntries(): Promise<FileEntry[]> {
    let text: string
    try {
      text = await readFile(path, 'utf8')
    } catch (cause) {
      if (isMissing(cause)) return []
      console.warn('[connectionsStore] readConnections failed:', cause)
      throw new Error('The saved agents could not be read', { cause })
    }
    return parseList(text) ?? setAside()
  }

  /** What is no list can't be continued, but somebody may still find his agents in it. */
  async function setAside(): Promise<FileEntry[]> {
    const aside = path.replace(/(\.json)?$/, `.damaged-${new Date().toISOString().replaceAll(':', '-')}.json`)
    await rename(path, aside)
    console.warn('[connectionsStore] readConnections failed: the file holds no list and was kept as', aside)
    return []
  }

  async function decryptPassword(entry: FileEntry): Promise<string | null> {
    try {
      return await secrets.decrypt(entry.password)
    } catch {
      return null
    }
  }

  async function toPage({ isPasswordEncrypted, ...connection }: FileEntry): Promise<StoredConnection> {
    if (!isPasswordEncrypted) return connection
    const password = await decryptPassword(connection)
    if (password === null)
      console.warn(`[connectionsStore] The password of "${connection.name}" can't be decrypted`)
    return { ...connection, password: password ?? '' }
  }

  async function toFile(connection: StoredConnection, stored: FileEntry[]): Promise<FileEntry> {
    if (!connection.password) {
      // The page got an empty password because the stored one can't be decrypted; a keyring may come back.
      const previous = stored.find(entry => entry.name === connection.name && entry.isPasswordEncrypted)
      if (!previous || (await decryptPassword(previous)) !== null) return connection
      return { ...connection, password: previous.password, isPasswordEncrypted: true }
    }
    if (!(await secrets.canEncrypt())) return connection
    return { ...connection, password: await secrets.encrypt(connection.password), isPasswordEncrypted: true }
  }

  return {
    read: () => enqueue(async () => Promise.all((await readEntries()).map(toPage))),

    write: (connections: StoredConnection[]) =>
      enqueue(async () => {
        const stored = await readEntries()
        const entries = await Promise.all(connections.map(connection => toFile(connection, stored)))
        await replaceFile(path, JSON.stringify(entries))
      }),

    whenWritten: () => enqueue(async () => {}),
  }
}

function parseList(text: string): FileEntry[] | null {
  try {
    const list: unknown = JSON.parse(text)
    return Array.isArray(list) ? list.filter(entry => entry !== null && typeof entry === 'object') : null
  } catch {
    return null
  }
}
