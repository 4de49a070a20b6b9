import { isPlainObject } from '@/core/values/isPlainObject'

/**
 * Takes over what waits for the server to go down, and tells at which paths it differs. Of a group such as the ports,
 * only the members that change may wait.
 */
export function mergePendingValues(target: object, pending: object, parent = ''): string[] {
  const values = target as Record<string, unknown>
  return Object.entries(pending).flatMap(([key, value]) => {
    const path = `${parent}${key}`
    const now = values[key]
    if (isPlainObject(value) && isPlainObject(now)) return mergePendingValues(now, value, `${path}.`)
    if (value === now) return []
    values[key] = value
    return [path]
  })
}
