import { askAgent } from '../asking/askAgent'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { baseName, folderOf, isSameName, readListing, separatorOf, type ListedEntry } from './serverFiles'

/** A file or folder as the agent lists it now, with its facts; nothing when it is gone. */
export async function findFile(
  agent: string,
  server: ServerId,
  path: string,
): Promise<ListedEntry | undefined | Failure> {
  const separator = separatorOf(agent)
  const root = folderOf(path, separator)
  const reply = await askAgent(agent, 'server_filetree', { server, root, levels: 1, expand: true }, 10_000)
  if (reply.status !== 'ok') {
    // A folder that is gone can't be listed either.
    const isRefusal = reply.error !== 'expired' && reply.error !== 'unsent'
    const isGone = isRefusal && root !== '' && !(await findFile(agent, server, root))
    return isGone ? undefined : reply
  }
  const name = baseName(path, separator)
  return readListing(reply.parameters, { root, separator }).find(entry =>
    isSameName(entry.name, name, separator),
  )
}

/** Size, kind and time of one file; nothing when the agent doesn't list it. */
export async function readFileFacts(agent: string, server: ServerId, path: string) {
  const found = await findFile(agent, server, path)
  return found && 'path' in found ? found.facts : found
}
