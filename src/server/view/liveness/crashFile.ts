import { listFolder } from '@/core/servers/listFolder'
import { plainCopy } from '@/core/values/exactNumbers'
import { askFileContents } from '@/core/servers/fileFacts'
import type { CrashContentClassifier } from '@/core/titles/dayzContentClassifiers'
import type {
  CrashClassification,
  CrashDumpReport,
  CrashType,
  ReadInBackground,
  ScriptCompileReport,
} from '@/viewers'

/** A crash file that was read, in the words of the banner that shows it. */
export interface Crash {
  crashReport: CrashDumpReport | ScriptCompileReport
  crashType: CrashType
  crashFileName: string
  crashClassifications: CrashClassification[]
}

interface CrashFile {
  name: string
  path: string
  type: CrashType
}

/** The last trace that a game left of a crash. A log says more than a dump of the process. */
export async function findCrashFile(agent: string, server: string): Promise<CrashFile | undefined> {
  const found = await listFolder(agent, server, { root: 'profiles', levels: 1 })
  if (found.status !== 'ok') return undefined
  // Their names hold the time of the crash, and those of earlier runs lie there too.
  const files = found.entries.sort((one, other) => (one.name < other.name ? 1 : -1))
  const log = files.find(({ name }) => /^crash_.*\.log$/i.test(name))
  if (log) return { name: log.name, path: log.path, type: 'crash_log' }
  const dump = files.find(({ name }) => /\.mdmp$/i.test(name))
  return dump && { name: dump.name, path: dump.path, type: 'mdmp' }
}

/** None when the file can't be read. */
export async function readCrashFile(
  agent: string,
  server: string,
  { name, path, type }: CrashFile,
  readInBackground: ReadInBackground,
  classifiers: CrashContentClassifier[] = [],
): Promise<Crash | undefined> {
  const reply = await askFileContents(agent, server, path)
  const contents = reply.status === 'ok' ? reply.parameters?.contents : undefined
  if (!contents) return undefined
  try {
    return {
      crashType: type,
      crashFileName: name,
      ...(await readInBackground('crash', contents, type, plainCopy(classifiers))),
    }
  } catch (cause) {
    console.warn(`The crash file "${name}" can't be read:`, cause)
    return undefined
  }
}
