import { spawn } from 'node:child_process'
import { watch, type FSWatcher } from 'node:fs'
import { copyFile, mkdir, open as openFileHandle, rm, rmdir, writeFile } from 'node:fs/promises'
import { basename, dirname, relative } from 'node:path'
import type {
  ExternalEditChange,
  ExternalEditStructure,
  ExternalEditWriting,
  ExternalFileOptions,
  Outcome,
  SaveFileReply,
} from '@/bridge/channels'
import { moveOver, temporaryNameFor, whenFree } from '../files/files'
import { resolveInside, toFileName } from '../shell/resolveInside'
import { createEditedCopies, hashFile, hashIfFilled } from './editedCopies'
import { isDisguised, isProgramFile } from './programFiles'
import { toReply } from './transferReply'

const DEBOUNCE_MS = 500

/** One file that the operator may be editing. */
interface EditedFile {
  /** What the page calls it. */
  relativePath: string
  path: string
  /** Hash of the content that the page knows, so that only real changes are told. Nothing while the host writes it. */
  known?: string
  /** Hash of what the page has taken last, to bring it to the server. */
  taken?: string
  /** Hash of what the server has. */
  synced?: string
  debounceTimer?: NodeJS.Timeout
}

interface ExternalEditSession {
  basePath: string
  /** By what the page calls them. */
  files: Map<string, EditedFile>
  /** By folder: many editors save by renaming, which a watch on the file itself loses. */
  watchers: Map<string, FSWatcher>
  /** What a program has just written, perhaps not to the end. */
  unsettled: Set<EditedFile>
  /** Ends what is still being fetched; a page that was reloaded can't do so. */
  life: AbortController
}

export type ExternalEdits = ReturnType<typeof createExternalEdits>

interface ExternalEditOptions {
  report(change: ExternalEditChange): void
  /** Told at once when a program writes, and again when it is known what came of it. */
  reportWriting(writing: ExternalEditWriting): void
  /** Opens a file or folder with the program that the desktop has for it. */
  open(path: string): Promise<void>
  /** Where the copies lie until the servers have them. */
  folder: string
  platform?: NodeJS.Platform
}

const sessionNotFound = { success: false as const, error: 'Session not found' }

/** Files of game servers that the operator edits with programs of the desktop. */
export function createExternalEdits({
  report,
  reportWriting,
  open,
  folder: copiesFolder,
  platform = process.platform,
}: ExternalEditOptions) {
  const externalEditSessions = new Map<string, ExternalEditSession>()
  const copies = createEditedCopies(copiesFolder)

  function watchFolder(sessionId: string, session: ExternalEditSession, folder: string) {
    if (session.watchers.has(folder)) return
    const watcher = watch(folder, (_event, name) => {
      for (const file of session.files.values()) {
        const isMeant = dirname(file.path) === folder && (name === null || name === basename(file.path))
        if (isMeant && file.known) scheduleReport(sessionId, session, file)
      }
    })
    watcher.on('error', cause => console.warn('[external-edit] Watching stopped:', cause))
    session.watchers.set(folder, watcher)
  }

  function scheduleReport(sessionId: string, session: ExternalEditSession, file: EditedFile) {
    clearTimeout(file.debounceTimer)
    if (!session.unsettled.size) reportWriting({ sessionId, isWriting: true })
    session.unsettled.add(file)
    file.debounceTimer = setTimeout(async () => {
      const change = await findChange(sessionId, session, file)
      if (change) report(change)
      settle(sessionId, session, file)
    }, DEBOUNCE_MS)
  }

  function settle(sessionId: string, { unsettled }: ExternalEditSession, file: EditedFile) {
    if (file.debounceTimer || !unsettled.delete(file)) return // it has been written again
    if (!unsettled.size) reportWriting({ sessionId, isWriting: false })
  }

  /** What has changed since it was last told; from now on it counts as told. */
  async function findChange(
    sessionId: string,
    session: ExternalEditSession,
    file: EditedFile,
  ): Promise<ExternalEditChange | undefined> {
    clearTimeout(file.debounceTimer)
    file.debounceTimer = undefined
    const { known, relativePath } = file
    if (!known) return undefined
    try {
      const hash = await hashIfFilled(file.path)
      const isOutdated = externalEditSessions.get(sessionId) !== session || file.known !== known
      if (isOutdated || !hash || hash === known) return undefined
      file.known = hash
      return { sessionId, relativePath }
    } catch (cause) {
      console.error('[external-edit] Failed to read changed file:', cause)
      return undefined
    }
  }

  /** What the server has of each copy. */
  const syncedIn = ({ basePath, files }: ExternalEditSession) =>
    Object.fromEntries(
      [...files.values()].flatMap(({ path, synced }) => (synced ? [[relative(basePath, path), synced]] : [])),
    )

  function closeSession(sessionId: string) {
    const session = externalEditSessions.get(sessionId)
    externalEditSessions.delete(sessionId)
    session?.life.abort()
    session?.watchers.forEach(watcher => watcher.close())
    session?.files.forEach(file => clearTimeout(file.debounceTimer))
    return session
  }

  /** Names the copies that stay, since the server doesn't have what is in them. */
  async function stop(sessionId: string): Promise<string[]> {
    const session = closeSession(sessionId)
    if (!session) return []
    return copies.clear(sessionId, syncedIn(session)).catch(cause => {
      console.warn('[external-edit] Cleanup failed:', cause)
      return []
    })
  }

  async function stopAll() {
    for (const sessionId of [...externalEditSessions.keys()]) await stop(sessionId)
  }

  /** Where a file lies here, and what no other one may be called then. */
  function placeOf(basePath: string, relativePath: string) {
    // Windows itself leaves blanks and dots at the end of names out.
    const way =
      platform === 'win32' ? relativePath.replace(/([^. \\/])[. ]+(?=[\\/]|$)/g, '$1') : relativePath
    // Without the look back, the name would be sought anew from each letter of a long folder.
    const path = resolveInside(basePath, way.replace(/(?<![^\\/])[^\\/]*$/, toFileName))
    return { path, key: platform === 'linux' ? path : path.normalize().toLowerCase() }
  }

  /** Rejects when the name is taken by another file, which this computer can't tell from it. */
  function fileIn(session: ExternalEditSession, relativePath: string): EditedFile {
    const known = session.files.get(relativePath)
    if (known) return known
    const { path, key } = placeOf(session.basePath, relativePath)
    const namesake = [...session.files.values()].find(
      other => placeOf(session.basePath, other.relativePath).key === key,
    )
    if (namesake) throw new Error(`This computer takes its name for that of "${namesake.relativePath}"`)
    const file = { relativePath, path }
    session.files.set(relativePath, file)
    return file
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
      const basePath = copies.folderOf(sessionId)
      const dirs = (structure?.dirs ?? []).map(path => resolveInside(basePath, path))
      const files = (structure?.files ?? []).map(path => resolveInside(basePath, path))

      closeSession(sessionId)
      await copies.begin(sessionId)
      for (const dir of dirs) await mkdir(dir, { recursive: true, mode: 0o700 })
      for (const file of files) {
        await mkdir(dirname(file), { recursive: true, mode: 0o700 })
        await writeFile(file, '', { mode: 0o600 })
      }
      externalEditSessions.set(sessionId, {
        basePath,
        files: new Map(),
        watchers: new Map(),
        unsettled: new Set(),
        life: new AbortController(),
      })
      return { basePath }
    },

    /** Lets `write` put a file into the session's folder, then follows and opens it. */
    async add(
      sessionId: string,
      relativePath: string,
      write: (path: string, sessionEnd: AbortSignal) => Promise<void>,
      options: ExternalFileOptions = {},
    ): Promise<SaveFileReply> {
      const session = externalEditSessions.get(sessionId)
      if (!session) return sessionNotFound
      const isForFolder = !options.open && !options.openWith
      if (isForFolder && isDisguised(relativePath, platform))
        return { success: false, error: 'Windows hides its ending, so it could pass for another file' }
      try {
        const file = fileIn(session, relativePath)
        const { path, known, synced } = file
        const arriving = temporaryNameFor(path)
        try {
          await mkdir(dirname(path), { recursive: true, mode: 0o700 })
          await write(arriving, session.life.signal)
          // It took its time: what a program has written here meanwhile is still to be told.
          const present = known && (await hashIfFilled(path))
          if (present && present !== synced) throw new Error('It has just been edited here')
          file.known = undefined
          await moveOver(arriving, path)
          file.known = file.synced = await hashFile(path)
        } catch (cause) {
          await rm(arriving, { force: true })
          file.known ??= known // the file is what it was
          if (!known) session.files.delete(relativePath)
          throw cause
        }
        if (externalEditSessions.get(sessionId) !== session) {
          await rm(path, { force: true })
          await rmdir(session.basePath).catch(() => {}) // others may have stayed
          return sessionNotFound
        }
        await copies.note(sessionId, () => syncedIn(session))
        watchFolder(sessionId, session, dirname(path))

        // Where the operator is asked for a program, nobody learns what came of it.
        if (options.openWith && OPEN_WITH[platform]) void openFile(path, true).catch(warnNotOpened)
        else if (options.open || options.openWith) await openFile(path, false)
        return { success: true }
      } catch (cause) {
        return toReply(cause)
      }
    },

    /** Changes that are still to be told. */
    async findUntold(sessionId: string): Promise<ExternalEditChange[]> {
      const session = externalEditSessions.get(sessionId)
      if (!session) return []
      const changes = await Promise.all(
        [...session.files.values()].map(async file => {
          const change = await findChange(sessionId, session, file)
          settle(sessionId, session, file)
          return change
        }),
      )
      return changes.filter(change => change !== undefined)
    },

    /** Copies an edited file as it is now, so that it can go to the server. Rejects when there is none. */
    async take(sessionId: string, relativePath: string, target: string) {
      const file = externalEditSessions.get(sessionId)?.files.get(relativePath)
      if (!file) throw new Error(sessionNotFound.error)
      await whenFree(() => copyFile(file.path, target))
      file.known = file.taken = await hashFile(target)
    },

    /** The server has what was taken last. */
    async confirmSynced(sessionId: string, relativePath: string) {
      const session = externalEditSessions.get(sessionId)
      const file = session?.files.get(relativePath)
      if (!file) return
      file.synced = file.taken
      await copies.note(sessionId, () => syncedIn(session!))
    },

    async openSession(sessionId: string): Promise<Outcome> {
      const session = externalEditSessions.get(sessionId)
      if (!session) return sessionNotFound
      await open(session.basePath)
      return { success: true }
    },

    async stop(sessionId: string) {
      return { success: true as const, left: await stop(sessionId) }
    },

    /** For a page that has just started: what earlier ones, also of other runs, have left here in place of the servers. */
    async findLeft(): Promise<string[]> {
      await stopAll()
      return copies.findLeft()
    },

    /** Before the host quits. */
    cleanupExternalEditSessions: stopAll,
  }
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

function isSinglePathSegment(name: string) {
  return name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name)
}
