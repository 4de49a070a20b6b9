import { askAgent } from '../asking/askAgent'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { baseName, folderOf, readListing, separatorOf, type FileFacts } from './serverFiles'

/** Size, kind and time of one file; nothing when the agent doesn't list it. */
export async function readFileFacts(
  agent: string,
  server: ServerId,
  path: string,
): Promise<FileFacts | undefined | Failure> {
  const separator = separatorOf(agent)
  const root = folderOf(path, separator)
  const reply = await askAgent(agent, 'server_filetree', { server, root, levels: 1, expand: true }, 10_000)
  if (reply.status !== 'ok') return reply
  const name = baseName(path, separator)
  return readListing(reply.parameters, { root, separator }).find(entry => entry.name === name)?.facts
}
