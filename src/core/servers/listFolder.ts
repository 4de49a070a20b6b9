import { askAgent } from '../asking/askAgent'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { listingIn, readListing, separatorOf, type ListedEntry } from './serverFiles'

interface Wanted {
  /** The server's own folder, if none is named. */
  root?: string
  /** 1 lists the direct entries alone; everything below them, if it isn't said. */
  levels?: number
  /** With the facts of every file. */
  expand?: boolean
  timeoutMs?: number
}

export type FolderListing = {
  status: 'ok'
  entries: ListedEntry[]
  /** False when the answer brought no list at all, which doesn't prove that the folder is empty. */
  wasListed: boolean
}

/** What lies in a folder of the server. */
export async function listFolder(
  agent: string,
  server: ServerId,
  { timeoutMs, ...wanted }: Wanted = {},
): Promise<FolderListing | Failure> {
  const reply = await askAgent(agent, 'server_filetree', { server, ...wanted }, timeoutMs)
  if (reply.status !== 'ok') return reply
  const { parameters } = reply
  return {
    status: 'ok',
    entries: readListing(parameters, { root: wanted.root, separator: separatorOf(agent) }),
    wasListed: !!listingIn(parameters),
  }
}
