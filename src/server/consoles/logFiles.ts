import { computed, shallowRef, type Ref } from 'vue'
import { getConnection } from '@/core/connections/registry'
import { baseName, separatorOf } from '@/core/servers/serverFiles'
import { useLatest } from '@/core/asking/useLatest'
import { listFolder } from '@/core/servers/listFolder'

/** What the game prints, or the log that it writes by itself. */
export type LogSource = 'stdout' | 'file'

/** In the server's folder: agents on Linux keep there what a game prints. */
export const STDOUT_FILE = 'server_console.out'

/** On Linux the operator chooses what to read. */
export function useLogSource(agent: string) {
  const hasStdout = computed(() => getConnection(agent)?.systemInfo?.os?.family === 'linux')
  const chosen = shallowRef<LogSource>()
  const source = computed({
    get: () => (hasStdout.value ? (chosen.value ?? 'stdout') : 'file'),
    set: choice => (chosen.value = choice),
  })
  return { hasStdout, source }
}

/** The file that a console reads, and how it is found. */
export interface LogFinder {
  /** Its path, once it is there. */
  file: Readonly<Ref<string | undefined>>
  find(): Promise<unknown>
  forget(): void
  /** For games that begin a file with every run: puts a newer one in its place. What fails changes nothing. */
  findNewer?(): Promise<unknown>
  /** It has given up: nothing is asked of the agent. */
  isResting?(): boolean
}

type Search = () => Promise<string | undefined>

/** Keeps the path that `search` finds until it is told to forget it, or `searchNewest` finds another one. */
export function useLogFinder(search: Search, searchNewest?: Search): LogFinder {
  const file = shallowRef<string>()
  const ask = useLatest()
  return {
    file,
    async find() {
      const isLatest = ask()
      const found = await search()
      if (isLatest()) file.value = found
    },
    forget() {
      ask() // what is on its way belongs to what is forgotten
      file.value = undefined
    },
    async findNewer() {
      const known = file.value
      const newest = await searchNewest?.()
      if (newest && file.value === known) file.value = newest
    },
  }
}

/** The path itself if the agent lists the file in `root`, else nothing. */
export async function findListed(agent: string, server: string, path: string, root?: string) {
  const listed = await listFolder(agent, server, { root, levels: 1 })
  const name = baseName(path, separatorOf(agent))
  return listed.status === 'ok' && listed.entries.some(entry => entry.name === name) ? path : undefined
}
