import type { ServerRecord } from '@/core/protocol/servers'

/**
 * What the agent leaves alone. Some agents keep the list with the process, older ones as a text; a new one may wait for
 * the server to go down.
 */
export function serverIgnoredPaths({ environment, process }: ServerRecord): string[] {
  const places = [process?.updateWhileUp, environment, process]
  const paths = places.map(place => listOf(place?.ignored_paths)).find(list => list !== undefined) ?? []
  return paths.map(path => path.trim()).filter(Boolean)
}

interface Save {
  /** As the record had them when these were saved. */
  before: string[]
  paths: string[]
}

/** By server. An agent's record can be behind what the agent has confirmed. */
const saves = new Map<string, Save>()

export const noteSavedPaths = (key: string, save: Save) => saves.set(key, save)

/** The saved list, as long as the record still has the one from before. */
export function currentIgnoredPaths(key: string, record: ServerRecord): string[] {
  const paths = serverIgnoredPaths(record)
  const save = saves.get(key)
  if (save && JSON.stringify(paths) === JSON.stringify(save.before)) return save.paths
  saves.delete(key)
  return paths
}

function listOf(stored: unknown): string[] | undefined {
  if (Array.isArray(stored)) return stored.map(String)
  if (typeof stored !== 'string' || !stored.trim()) return undefined
  try {
    const parsed: unknown = JSON.parse(stored)
    return Array.isArray(parsed) ? parsed.map(String) : undefined
  } catch {
    return [stored]
  }
}

/** As they are sent: each once, without blanks around it. */
export const normalizeIgnoredPaths = (paths: readonly string[]) => [
  ...new Set(paths.map(path => path.trim()).filter(Boolean)),
]
