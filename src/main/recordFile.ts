import { randomUUID } from 'node:crypto'
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { isMissing } from './files'

/**
 * A JSON file that holds one object, for settings that can be chosen again: a damaged one counts as empty. Each change
 * reads, alters and replaces it without a pause between, so that changes never overtake each other and a closing window
 * still gets its own written.
 */
export function openRecordFile<T extends object>(path: string, warning: string) {
  function read(): T {
    try {
      const content: unknown = JSON.parse(readFileSync(path, 'utf8'))
      if (content !== null && typeof content === 'object' && !Array.isArray(content)) return content as T
      throw new Error('The file holds no object')
    } catch (cause) {
      if (!isMissing(cause)) console.warn(warning, cause)
      return {} as T
    }
  }

  function write(record: T) {
    const temporary = `${path}.${randomUUID()}.tmp`
    try {
      writeFileSync(temporary, JSON.stringify(record, null, 2), { mode: 0o600 })
      renameSync(temporary, path)
    } catch (cause) {
      rmSync(temporary, { force: true })
      throw cause
    }
  }

  return { read, write, merge: (changes: Partial<T>) => write({ ...read(), ...changes }) }
}
