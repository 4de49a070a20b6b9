import type { SavedListNotice, StoredConnection } from '@/bridge/channels'
import { createQueue, readStored, replaceFile, watchFile } from '../files/files'
import type { StoredSecrets } from '../files/storedSecrets'

/** An entry in the file. Older files hold plain passwords and no mark. */
type FileEntry = StoredConnection & { isPasswordEncrypted?: true }

const isPlain = ({ password, isPasswordEncrypted }: FileEntry) => !!password && !isPasswordEncrypted

/**
 * The saved agent list. It is always written whole, so a list that can't be read now must not be replaced:
 * reading and writing then reject, and the file stays as it is.
 */
export function createConnectionsFile(
  path: string,
  secrets: StoredSecrets,
  tell: (notice: SavedListNotice) => void = () => {},
) {
  const enqueue = createQueue()
  /** The list is read again and again; each password that can't be opened gets one line in the log. */
  const unopened = new Set<string>()

  async function readEntries(): Promise<FileEntry[]> {
    const warning = '[connectionsStore] readConnections failed:'
    try {
      const tellDamage = (keptAs: string) => tell({ notice: 'damaged', keptAs })
      const list = (await readStored(path, Array.isArray, warning, tellDamage)) ?? []
      return list.filter(entry => entry !== null && typeof entry === 'object')
    } catch (cause) {
      console.warn(warning, cause)
      throw new Error('The saved agents could not be read', { cause })
    }
  }

  const encryptEntry = async (entry: FileEntry): Promise<FileEntry> => ({
    ...entry,
    password: await secrets.encrypt(entry.password),
    isPasswordEncrypted: true,
  })

  /** What was saved before there was a keyring. Nobody waits for this: a locked one asks the operator first. */
  async function encryptPlain() {
    if (!(await secrets.isAvailable())) return tell({ notice: 'unencrypted' })
    await enqueue(async () => {
      const entries = await readEntries()
      if (!entries.some(isPlain)) return
      const safe = await Promise.all(entries.map(entry => (isPlain(entry) ? encryptEntry(entry) : entry)))
      await replaceFile(path, JSON.stringify(safe))
    })
  }

  async function toPage({ isPasswordEncrypted, ...connection }: FileEntry): Promise<StoredConnection> {
    if (!isPasswordEncrypted) return connection
    try {
      return { ...connection, password: await secrets.decrypt(connection.password) }
    } catch {
      if (!unopened.has(connection.password))
        console.warn(`[connectionsStore] The password of "${connection.name}" can't be decrypted`)
      unopened.add(connection.password)
      return { ...connection, password: '', isKeyringLocked: !(await secrets.isAvailable()) }
    }
  }

  async function toFile(
    { isKeyringLocked: _, ...connection }: StoredConnection,
    stored: FileEntry[],
  ): Promise<FileEntry> {
    if (!connection.password) {
      // The page clears no password: it got none, because the keyring was locked or has lost its key.
      const previous = stored.find(entry => entry.name === connection.name && entry.isPasswordEncrypted)
      return previous ? { ...connection, password: previous.password, isPasswordEncrypted: true } : connection
    }
    return (await secrets.canEncrypt()) ? encryptEntry(connection) : connection
  }

  return {
    read: () =>
      enqueue(async () => {
        const entries = await readEntries()
        if (entries.some(isPlain))
          encryptPlain().catch(cause => console.warn('[connectionsStore] Passwords stay unencrypted:', cause))
        return Promise.all(entries.map(toPage))
      }),

    write: (connections: StoredConnection[]) =>
      enqueue(async () => {
        const stored = await readEntries()
        const entries = await Promise.all(connections.map(connection => toFile(connection, stored)))
        await replaceFile(path, JSON.stringify(entries))
        if (entries.some(isPlain)) tell({ notice: 'unencrypted' })
      }),

    whenWritten: () => enqueue(async () => {}),

    /** Tells when the list was written, also by another manager. */
    follow: (hasChanged: () => void) => watchFile(path, hasChanged),
  }
}
