import { randomUUID } from 'node:crypto'
import { type FSWatcher, watch } from 'node:fs'
import { open, readdir, readFile, rename, rm, stat, type FileHandle } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { isRunning } from './instanceMarks'
import { HOUR } from '../time'

/** What is written under this name moves to its own when it is complete. Names can't be longer than 255 bytes. */
export const temporaryNameFor = (path: string) =>
  join(dirname(path), `${basename(path).slice(0, 40)}.${process.pid}.${randomUUID()}.tmp`)

const TEMPORARY_NAME = /\.(?:(\d+)\.)?[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.tmp$/

/** Removes what killed managers were just writing: it may hold secrets, and nobody completes it. */
export async function clearHalfWritten(folder: string) {
  for (const name of await readdir(folder)) {
    const [isTemporary, writer] = TEMPORARY_NAME.exec(name) ?? []
    if (!isTemporary) continue
    const path = join(folder, name)
    const ageMs = Date.now() - ((await stat(path).catch(() => undefined))?.mtimeMs ?? 0)
    if (!isRunning(Number(writer)) || ageMs > HOUR) await rm(path, { force: true }).catch(() => {})
  }
}

/**
 * Replaces a file as a whole: whoever reads it, also after a crash, finds the old text or the new one.
 * Only the operator's own account may read the file, unless the mode says otherwise.
 */
export const replaceFile = (path: string, text: string, mode?: number) =>
  replaceFileBy(
    path,
    async file => {
      await file.writeFile(text)
      await file.sync()
    },
    mode,
  )

/** Lets `write` fill a new file, which then takes the place of the old one. When that fails, the old one stays. */
export async function replaceFileBy(path: string, write: (file: FileHandle) => Promise<void>, mode = 0o600) {
  const temporary = temporaryNameFor(path)
  try {
    const file = await open(temporary, 'wx', mode)
    try {
      await write(file)
    } finally {
      await file.close()
    }
    await moveOver(temporary, path)
  } catch (cause) {
    await rm(temporary, { force: true })
    throw cause
  }
}

/** On Windows a file can't be replaced while a virus scanner or another manager is reading it. */
export const moveOver = (from: string, to: string) => whenFree(() => rename(from, to))

/** Other programs hold a file for a moment only. */
export async function whenFree<Result>(act: () => Promise<Result>): Promise<Result> {
  for (let triesLeft = 10; ; triesLeft--) {
    try {
      return await act()
    } catch (cause) {
      if (!triesLeft || !isBusy(cause)) throw cause
      await delay(50)
    }
  }
}

/**
 * The content of a JSON file that is always replaced as a whole; null without one. Rejects when the file can't be read
 * now, and then nothing may be written over it. A damaged file is kept under another name and counts as none.
 */
export async function readStored<T>(
  path: string,
  isIntact: (content: unknown) => content is T,
  warning: string,
  tellDamage?: (keptAs: string) => void,
): Promise<T | null> {
  let text: string
  try {
    text = await whenFree(() => readFile(path, 'utf8'))
  } catch (cause) {
    if (isMissing(cause)) return null
    throw cause
  }
  const content = parseJson(text)
  if (isIntact(content)) return content

  const aside = path.replace(/(\.json)?$/, `.damaged-${new Date().toISOString().replaceAll(':', '-')}.json`)
  await rename(path, aside)
  console.warn(warning, 'the file is damaged and was kept as', aside)
  tellDamage?.(aside)
  return null
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** A replaced file is told more than once. */
const REST_MS = 50

/** Tells when a file was written, by whomever, until the returned function is called. */
export function watchFile(path: string, hasChanged: () => void) {
  let resting: NodeJS.Timeout | undefined
  const warn = (cause: unknown) => console.warn(`Changes of ${path} are not noticed any more:`, cause)
  let watcher: FSWatcher | undefined
  try {
    watcher = watch(dirname(path), (_event, name) => {
      if (name !== null && name !== basename(path)) return
      clearTimeout(resting)
      resting = setTimeout(hasChanged, REST_MS)
    })
    watcher.on('error', warn)
  } catch (cause) {
    warn(cause) // Linux allows each account only so many
  }
  return () => {
    clearTimeout(resting)
    watcher?.close()
  }
}

/** Runs tasks one after another in the order they were given; a failed one doesn't hold up the next. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return function enqueue<T>(task: () => Promise<T>): Promise<T> {
    const result = last.then(task)
    last = result.catch(() => {})
    return result
  }
}

export function isMissing(cause: unknown): boolean {
  return (cause as NodeJS.ErrnoException | undefined)?.code === 'ENOENT'
}

/** True when another program may hold the file just now. Windows calls that a lack of rights. */
export function isBusy(cause: unknown): boolean {
  return ['EBUSY', 'EPERM', 'EACCES', 'EMFILE'].includes(
    (cause as NodeJS.ErrnoException | undefined)?.code ?? '',
  )
}

/** Programs on Windows hold files for a moment after they closed them. */
export function removeFolder(path: string) {
  return rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
}
