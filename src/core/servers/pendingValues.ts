import { plainCopy, writeExactJson } from '../values/exactNumbers'
import { isPlainObject } from '../values/isPlainObject'
import type { ServerProcess, ServerRecord } from '../protocol/servers'

/** How a server is run by what was last saved, also where that waits for its next stop. */
export function savedProcess(record: ServerRecord): ServerProcess {
  const { updateWhileUp, ...process } = plainCopy(record.process ?? {})
  if (isPlainObject(updateWhileUp)) mergePendingValues(process, updateWhileUp)
  return process
}

/**
 * Takes over what waits for the server to go down, and tells at which paths it differs. Of a group such as the ports,
 * only the members that change may wait; agents can send `null` where nothing does.
 */
export function mergePendingValues(target: object, pending: object, parent = ''): string[] {
  const values = target as Record<string, unknown>
  return Object.entries(pending).flatMap(([key, value]) => {
    const path = `${parent}${key}`
    const now = values[key] ?? (Array.isArray(value) ? [] : undefined) // an absent list is an empty one
    if (isPlainObject(value) && isPlainObject(now)) return mergePendingValues(now, value, `${path}.`)
    if (value === null || writeExactJson(value) === writeExactJson(now)) return []
    values[key] = value
    return [path]
  })
}
