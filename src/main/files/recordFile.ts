import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { isBusy, isMissing, temporaryNameFor, watchFile } from './files'

const TRIES = 10
const PAUSE_MS = 25

/**
 * A JSON file that holds one object, for settings that can be chosen again: a damaged one counts as empty, but one that
 * can't be read now makes reading and changing throw. Each change reads, alters and replaces it without a pause between,
 * so that changes never overtake each other and a closing window still gets its own written.
 */
export function openRecordFile<T extends object>(path: string, warning: string) {
  /** What this process knows to be in the file; a difference was written by another manager. */
  let known: Partial<T> = {}
  const listeners = new Set<(changes: Partial<T>) => void>()

  /** Managers never take a member out, so one that is missing was lost with the file, and the page may still know it. */
  function tellChanges(before: Partial<T>, found: Partial<T>) {
    const keys = Object.keys(found) as (keyof T)[]
    const changed = keys.filter(key => JSON.stringify(before[key]) !== JSON.stringify(found[key]))
    if (!changed.length) return
    const changes = Object.fromEntries(changed.map(key => [key, found[key]])) as Partial<T>
    for (const listener of listeners) listener(changes)
  }

  function read(): T {
    const text = readWhenFree(path)
    if (text === undefined) return (known = {} as T)
    try {
      const content: unknown = JSON.parse(text)
      if (content !== null && typeof content === 'object' && !Array.isArray(content))
        return (known = content as T)
      throw new Error('The file holds no object')
    } catch (cause) {
      console.warn(warning, cause)
      return (known = {} as T)
    }
  }

  function write(record: T) {
    const temporary = temporaryNameFor(path)
    try {
      writeFileSync(temporary, JSON.stringify(record, null, 2), { mode: 0o600 })
      whenFree(() => renameSync(temporary, path))
      known = record
    } catch (cause) {
      rmSync(temporary, { force: true })
      throw cause
    }
  }

  return {
    read,
    write,
    merge(changes: Partial<T>) {
      const before = known
      const found = read()
      write({ ...found, ...changes })
      tellChanges(before, found)
    },

    /** For what must go on without the file: nothing is known of it then. */
    readIfPossible(): T {
      try {
        return read()
      } catch (cause) {
        console.warn(warning, cause)
        return {} as T
      }
    },

    /** Tells what other managers change in the file, until the returned function is called. */
    follow(listener: (changes: Partial<T>) => void) {
      listeners.add(listener)
      const stopWatching = watchFile(path, () => {
        const before = known
        try {
          tellChanges(before, read())
        } catch (cause) {
          console.warn(warning, cause)
        }
      })
      return () => {
        listeners.delete(listener)
        stopWatching()
      }
    },
  }
}

function readWhenFree(path: string): string | undefined {
  try {
    return whenFree(() => readFileSync(path, 'utf8'))
  } catch (cause) {
    if (isMissing(cause)) return undefined
    throw cause
  }
}

/** Other programs hold a file for a moment only. */
function whenFree<Result>(act: () => Result): Result {
  for (let triesLeft = TRIES; ; triesLeft--) {
    try {
      return act()
    } catch (cause) {
      if (!triesLeft || !isBusy(cause)) throw cause
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)
    }
  }
}
