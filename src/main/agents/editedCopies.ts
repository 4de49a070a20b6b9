import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { clearHalfWritten, createQueue, isMissing, removeFolder, replaceFile, whenFree } from '../files/files'
import { isRunning } from '../files/instanceMarks'

/** What editors and file managers put beside the files, and forget now and then. */
const LEFT_BY_PROGRAMS = /(~|#|\.(sw[a-p]|tmp|bak|lock|DS_Store|directory)|desktop\.ini|Thumbs\.db)$/i

/** Hashes of what the servers have, by the path of each copy inside its session's folder. */
type SyncedHashes = Record<string, string>

/** Lies beside the folder of a session. */
interface SessionRecord {
  /** The process of the manager that the session belongs to. */
  pid: number
  synced: SyncedHashes
}

/**
 * Copies of server files that other programs edit, in a folder for each session. A copy stays until the server has its
 * content; what the servers have is noted beside it, so that it is known after a crash too.
 */
export function createEditedCopies(folder: string) {
  const enqueue = createQueue()
  const folderOf = (sessionId: string) => join(folder, sessionId)
  const recordOf = (sessionId: string) => `${folderOf(sessionId)}.json`

  /** Removes the copies whose content the server has, and names the others. */
  async function clear(sessionId: string, synced: SyncedHashes): Promise<string[]> {
    const { left, done } = await sort(sessionId, synced)
    if (!left.length) {
      await removeFolder(folderOf(sessionId))
      await rm(recordOf(sessionId), { force: true })
    } else for (const path of done) await rm(path, { force: true })
    return left
  }

  async function sort(sessionId: string, synced: SyncedHashes) {
    const [left, done]: [string[], string[]] = [[], []]
    for (const path of await listFiles(folderOf(sessionId))) {
      const hash = await hashIfFilled(path).catch(() => 'unreadable')
      const known = synced[relative(folderOf(sessionId), path)]
      if (!hash || hash === known || (!known && LEFT_BY_PROGRAMS.test(path))) done.push(path)
      else left.push(path) // new files too, which no server has
    }
    return { left, done }
  }

  /** Notes what the servers have; `read` tells it when its turn has come. */
  const note = (sessionId: string, read: () => SyncedHashes) =>
    enqueue(() => {
      const record: SessionRecord = { pid: process.pid, synced: read() }
      return replaceFile(recordOf(sessionId), JSON.stringify(record))
    })

  return {
    folderOf,
    note,
    clear: (sessionId: string, synced: SyncedHashes) => enqueue(() => clear(sessionId, synced)),

    async begin(sessionId: string) {
      await mkdir(folderOf(sessionId), { recursive: true, mode: 0o700 })
      await note(sessionId, () => ({}))
    },

    /** Clears up after managers that have ended, and names the copies that their servers don't have. */
    async findLeft(): Promise<string[]> {
      await clearHalfWritten(folder).catch(() => {}) // there is no folder yet
      const names = await readdir(folder).catch(() => [])
      const left: string[] = []
      for (const sessionId of new Set(names.map(name => name.replace(/\.json$/, '')))) {
        const { pid, synced } = await readRecord(recordOf(sessionId))
        // After a restart of the computer, another process may have the number.
        const mayBeInUse = pid !== process.pid && isRunning(pid)
        left.push(...(mayBeInUse ? (await sort(sessionId, synced)).left : await clear(sessionId, synced)))
      }
      return left
    },
  }
}

export async function hashFile(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

/** Nothing for a file that is gone or empty: editors that are about to save empty it first. */
export async function hashIfFilled(path: string): Promise<string | undefined> {
  try {
    return (await stat(path)).size ? await whenFree(() => hashFile(path)) : undefined
  } catch (cause) {
    if (isMissing(cause)) return undefined
    throw cause
  }
}

/** Without a record nobody knows what the servers have, so everything stays. */
async function readRecord(path: string): Promise<SessionRecord> {
  try {
    return JSON.parse(await readFile(path, 'utf8')) as SessionRecord
  } catch {
    return { pid: process.pid, synced: {} }
  }
}

async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  return entries.filter(entry => entry.isFile()).map(entry => join(entry.parentPath, entry.name))
}
