import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { untilBack } from '../asking/untilBack'
import { getConnection } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { awakeMs, MINUTE, pause } from '../values/time'
import { listFolder } from './listFolder'
import { baseName, folderOf, isSameName, separatorOf, type ListedEntry } from './serverFiles'

/** A file or folder as the agent lists it now, with its facts; nothing when it is gone. */
export async function findFile(
  agent: string,
  server: ServerId,
  path: string,
): Promise<ListedEntry | undefined | Failure> {
  const separator = separatorOf(agent)
  const root = folderOf(path, separator)
  const found = await listFolder(agent, server, { root, levels: 1, expand: true, timeoutMs: 10_000 })
  if (found.status !== 'ok') {
    // A folder that is gone can't be listed either.
    const isGone = isRefused(found) && root !== '' && !(await findFile(agent, server, root))
    return isGone ? undefined : found
  }
  const name = baseName(path, separator)
  return found.entries.find(entry => isSameName(entry.name, name, separator))
}

const ABSENCE_MS = 2 * MINUTE

/** The same after an answer was lost: waits until the agent is back and can say, but not for ever. */
export async function findFileAfterLoss(agent: string, server: ServerId, path: string) {
  const deadline = awakeMs() + ABSENCE_MS
  for (;;) {
    await untilBack(agent, deadline - awakeMs())
    const found = await findFile(agent, server, path)
    const isUnsaid = found && 'status' in found && !isRefused(found)
    if (!isUnsaid || !getConnection(agent) || awakeMs() >= deadline) return found
    await pause(1_000)
  }
}

/** A reading that comes to nothing sooner went down with the connection, and another one may fare better. */
const TOO_LONG_MS = 30_000

/**
 * What a file holds, in Base64. All of it comes in one message, which takes its time from a far agent. The connection
 * doesn't outlast a file that is too long for it ("too_long"), so nobody should ask for that again by itself.
 */
export async function askFileContents(agent: string, server: ServerId, filepath: string) {
  const askedAt = performance.now()
  const reply = await askAgent(agent, 'read_file', { server, filepath }, 60_000)
  // To take megabytes from the connection and to read them at one stretch would stop the page for too long.
  await new Promise(done => setTimeout(done))
  const isTooLong =
    reply.status === 'error' && reply.error === 'expired' && performance.now() - askedAt > TOO_LONG_MS
  return isTooLong ? { ...reply, error: 'too_long' } : reply
}

/** Size, kind and time of one file; nothing when the agent doesn't list it. */
export async function readFileFacts(agent: string, server: ServerId, path: string) {
  const found = await findFile(agent, server, path)
  return found && 'path' in found ? found.facts : found
}
