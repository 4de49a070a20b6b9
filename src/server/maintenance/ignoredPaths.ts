import { rememberSaves } from '@/core/editing/recentSaves'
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

const saves = rememberSaves<{ paths: string[] }>()

export const noteSavedPaths = (key: string, before: string[], paths: string[]) =>
  saves.add(key, { paths: before }, { paths })

/** As they are on the agent, also where the record still has those from before a save. */
export const currentIgnoredPaths = (key: string, record: ServerRecord) =>
  saves.correct(key, { paths: serverIgnoredPaths(record) }).paths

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
