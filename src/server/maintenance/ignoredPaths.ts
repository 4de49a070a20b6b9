import type { ServerRecord } from '@/core/protocol/servers'

/** What the agent leaves alone. Some agents keep the list with the process, older ones as a text. */
export function serverIgnoredPaths({ environment, process }: ServerRecord): string[] {
  const paths = listOf(environment?.ignored_paths) ?? listOf(process?.ignored_paths) ?? []
  return paths.map(path => path.trim()).filter(Boolean)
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
