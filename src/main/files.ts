import { randomUUID } from 'node:crypto'
import { open, readFile, rename, rm } from 'node:fs/promises'
import { isAbsolute, relative, resolve, sep } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/**
 * Replaces a file as a whole: whoever reads it, also after a crash, finds the old text or the new one.
 * Only the operator's own account may read the file, unless the mode says otherwise.
 */
export async function replaceFile(path: string, text: string, mode = 0o600) {
  const temporary = `${path}.${randomUUID()}.tmp`
  try {
    const file = await open(temporary, 'wx', mode)
    try {
      await file.writeFile(text)
      await file.sync()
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
async function moveOver(from: string, to: string) {
  for (let triesLeft = process.platform === 'win32' ? 10 : 0; ; triesLeft--) {
    try {
      return await rename(from, to)
    } catch (cause) {
      if (!triesLeft) throw cause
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
): Promise<T | null> {
  let text: string
  try {
    text = await readFile(path, 'utf8')
  } catch (cause) {
    if (isMissing(cause)) return null
    throw cause
  }
  const content = parseJson(text)
  if (isIntact(content)) return content

  const aside = path.replace(/(\.json)?$/, `.damaged-${new Date().toISOString().replaceAll(':', '-')}.json`)
  await rename(path, aside)
  console.warn(warning, 'the file is damaged and was kept as', aside)
  return null
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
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

/** Programs on Windows hold files for a moment after they closed them. */
export function removeFolder(path: string) {
  return rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
}

/** Throws for a path that leads anywhere but into the folder. */
export function resolveInside(folder: string, relativePath: string) {
  const path = resolve(folder, relativePath)
  const way = relative(folder, path)
  const leadsOut = way === '' || way === '..' || way.startsWith(`..${sep}`) || isAbsolute(way)
  if (isAbsolute(relativePath) || leadsOut)
    throw new Error(`The path "${relativePath}" leads out of its folder`)
  return path
}
