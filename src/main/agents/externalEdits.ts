import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { createReadStream, watch, type FSWatcher } from 'node:fs'
import { copyFile, lstat, mkdir, open as openFileHandle, stat, writeFile } from 'node:fs/promises'
import { tmpdir, userInfo } from 'node:os'
import { basename, dirname, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type {
  ExternalEditChange,
  ExternalEditStructure,
  ExternalFileOptions,
  Outcome,
  SaveFileReply,
} from '@/bridge/channels'
import { removeFolder } from '../files/files'
import { resolveInside } from '../shell/resolveInside'
import { toReply } from './transferReply'
import { INSTANCE_MARK, isInUse, markInUse, unmark } from '../files/instanceMarks'
import { isProgramFile } from './programFiles'

const DEBOUNCE_MS = 500

/** One file that the operator may be editing. */
interface EditedFile {
  path: string
  /** Hash of the content as last written or told, so that only real changes are. Nothing while the host writes it. */
  known?: string
  debounceTimer?: NodeJS.Timeout
}

interface ExternalEditSession {
  basePath: string
  files: Map<string, EditedFile>
  /** By folder: many editors save by renaming, which a watch on the file itself loses. */
  watchers: Map<string, FSWatcher>
}

export type ExternalEdits = ReturnType<typeof createExternalEdits>

interface ExternalEditOptions {
  report(change: ExternalEditChange): void
  /** Opens a file or folder with the program that the desktop has for it. */
  open(path: string): Promise<void>
  temporaryFolder?: string
  platform?: NodeJS.Platform
}

const sessionNotFound = { success: false as const, error: 'Session not found' }

/** Files of game servers that the operator edits with programs of the desktop. */
export function createExternalEdits({
  report,
  open,
  temporaryFolder = tmpdir(),
  platform = process.platform,
}: ExternalEditOptions) {
  const externalEditSessions = new Map<string, ExternalEditSession>()

  function watchFolder(sessionId: string, session: ExternalEditSession, folder: string) {
    if (session.watchers.has(folder)) return
    const watcher = watch(folder, (_event, name) => {
      for (const file of session.files.values()) {
        const isMeant = dirname(file.path) === folder && (name === null || name === basename(file.path))
        if (isMeant) scheduleReport(sessionId, session, file)
      }
    })
    watcher.on('error', cause => console.warn('[external-edit] Watching stopped:', cause))
    session.watchers.set(folder, watcher)
  }

  function scheduleReport(sessionId: string, session: ExternalEditSession, file: EditedFile) {
    clearTimeout(file.debounceTimer)
    file.debounceTimer = setTimeout(async () => {
      const change = await findChange(sessionId, session, file)
      if (change) report(change)
    }, DEBOUNCE_MS)
  }

  /** What has changed since it was last told; from now on it counts as told. */
  async function findChange(
    sessionId: string,
    session: ExternalEditSession,
    file: EditedFile,
  ): Promise<ExternalEditChange | undefined> {
    clearTimeout(file.debounceTimer)
    const { known } = file
    if (!known) return undefined
    try {
      const [hash, { size: sizeBytes }] = await Promise.all([hashFile(file.path), stat(file.path)])
      if (externalEditSessions.get(sessionId) !== session || hash === known || file.known !== known)
        return undefined
      file.known = hash
      const relativePath = relative(session.basePath, file.path).split(sep).join('/')
      return { sessionId, relativePath, sizeBytes }
    } catch (cause) {
      console.error('[external-edit] Failed to read changed file:', cause)
      return undefined
    }
  }

  function closeSession(sessionId: string) {
    const session = externalEditSessions.get(sessionId)
    externalEditSessions.delete(sessionId)
    session?.watchers.forEach(watcher => watcher.close())
    session?.files.forEach(file => clearTimeout(file.debounceTimer))
    return session
  }

  async function openFile(path: string, withChoice: boolean) {
    const chooser = OPEN_WITH[platform]
    if (!isProgramFile(path, await readStart(path), platform)) {
      if (withChoice && chooser) startDetached(chooser, path)
      else await open(path)
    } else if (chooser) startDetached(chooser, path)
    else await open(dirname(path)) // a game server's file never runs on the operator's machine
  }

  return {
    async prepare(sessionId: string, structure: ExternalEditStructure | null) {
      if (!isSinglePathSegment(sessionId)) throw new Error('Invalid session id')
      const basePath = join(await claimBaseFolder(temporaryFolder), sessionId)
      const dirs = (structure?.dirs ?? []).map(path => resolveInside(basePath, path))
      const files = (structure?.files ?? []).map(path => resolveInside(basePath, path))

      closeSession(sessionId)
      for (const dir of [basePath, ...dirs]) await mkdir(dir, { recursive: true, mode: 0o700 })
      for (const file of files) {
        await mkdir(dirname(file), { recursive: true, mode: 0o700 })
        await writeFile(file, '', { mode: 0o600 })
      }
      externalEditSessions.set(sessionId, { basePath, files: new Map(), watchers: new Map() })
      return { basePath }
    },

    /** Lets `write` put a file into the session's folder, then follows and opens it. */
    async add(
      sessionId: string,
      relativePath: string,
      write: (path: string) => Promise<void>,
      options: ExternalFileOptions = {},
    ): Promise<SaveFileReply> {
      const session = externalEditSessions.get(sessionId)
      if (!session) return sessionNotFound
      try {
        const path = resolveInside(session.basePath, relativePath)
        await mkdir(dirname(path), { recursive: true, mode: 0o700 })
        const file = session.files.get(path) ?? { path }
        const { known } = file
        file.known = undefined
        session.files.set(path, file)
        try {
          await write(path)
          file.known = await hashFile(path)
        } catch (cause) {
          file.known = known // the file is what it was
          throw cause
        }
        if (externalEditSessions.get(sessionId) !== session) {
          await removeFolder(session.basePath)
          return sessionNotFound
        }
        watchFolder(sessionId, session, dirname(path))

        if (options.openWith) void openFile(path, true).catch(warnNotOpened)
        else if (options.open) await openFile(path, false)
        return { success: true }
      } catch (cause) {
        return toReply(cause)
      }
    },

    /** Changes that are still to be told. */
    async findUntold(sessionId: string): Promise<ExternalEditChange[]> {
      const session = externalEditSessions.get(sessionId)
      const files = [...(session?.files.values() ?? [])]
      const changes = await Promise.all(files.map(file => findChange(sessionId, session!, file)))
      return changes.filter(change => change !== undefined)
    },

    /** Copies an edited file as it is now, so that the operator can go on with it. Rejects when there is none. */
    async copyOut(sessionId: string, relativePath: string, target: string) {
      const session = externalEditSessions.get(sessionId)
      const path = session && resolveInside(session.basePath, relativePath)
      if (!path || !session.files.has(path)) throw new Error(sessionNotFound.error)
      await copyFile(path, target)
    },

    async openSession(sessionId: string): Promise<Outcome> {
      const session = externalEditSessions.get(sessionId)
      if (!session) return sessionNotFound
      await open(session.basePath)
      return { success: true }
    },

    async stop(sessionId: string): Promise<{ success: true }> {
      const session = closeSession(sessionId)
      if (session)
        await removeFolder(session.basePath).catch(cause =>
          console.warn('[external-edit] Cleanup failed:', cause),
        )
      return { success: true }
    },

    /** Before the host quits: its own sessions go, and what crashed runs left behind. */
    async cleanupExternalEditSessions() {
      for (const sessionId of [...externalEditSessions.keys()]) {
        const { basePath } = closeSession(sessionId)!
        await removeFolder(basePath).catch(cause =>
          console.warn('[external-edit] Cleanup failed for session', sessionId, cause),
        )
      }
      try {
        const base = await claimBaseFolder(temporaryFolder)
        await unmark(base)
        if (!(await isInUse(base))) await removeFolder(base)
      } catch (cause) {
        console.warn('[external-edit] Base dir cleanup failed:', cause)
      }
    },
  }
}

async function hashFile(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

async function readStart(path: string): Promise<Uint8Array> {
  const file = await openFileHandle(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(256), 0, 256, 0)
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** Systems that can ask the operator for a program. The path is added as the last argument. */
const OPEN_WITH: Partial<Record<NodeJS.Platform, [program: string, ...args: string[]]>> = {
  win32: ['rundll32.exe', 'shell32.dll,OpenAs_RunDLL'],
  darwin: ['open', '-b', 'com.apple.LaunchServices.OpenWith'],
}

function startDetached([program, ...args]: [string, ...string[]], path: string) {
  spawn(program, [...args, path], { detached: true, stdio: 'ignore' })
    .on('error', warnNotOpened)
    .unref()
}

function warnNotOpened(cause: unknown) {
  console.warn('[external-edit] The desktop could not open the file:', cause)
}

/**
 * The temporary folder is everybody's on some systems, and server files hold passwords: the manager only
 * uses a base folder that belongs to the operator. Asked each time, since systems clear that folder now and then.
 */
async function claimBaseFolder(temporaryFolder: string) {
  const { uid } = userInfo() // -1 on Windows, where everybody has a temporary folder of his own
  for (const name of ['velmora-edit', `velmora-edit-${uid}`]) {
    const base = join(temporaryFolder, name)
    await mkdir(base, { recursive: true, mode: 0o700 }).catch(() => {}) // the check below tells more
    const found = await lstat(base)
    if (!found.isDirectory() || (uid !== -1 && found.uid !== uid)) continue
    await markInUse(base)
    return base
  }
  throw new Error(`The folders for external editing in ${temporaryFolder} belong to somebody else`)
}

function isSinglePathSegment(name: string) {
  return (
    name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name) && !name.startsWith(INSTANCE_MARK)
  )
}
