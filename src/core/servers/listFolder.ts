import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
import { noteListing } from './hostSystem'
import {
  listingIn,
  namesOf,
  readListing,
  separatorOf,
  unwrapListing,
  type ListedEntry,
  type Separator,
} from './serverFiles'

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
  noteListing(agent, parameters, wanted.root)
  const listed = { root: wanted.root, separator: separatorOf(agent) }
  const mayBeWrapped = !unwrapListing(parameters, listed) || (await wrapsListings(agent, server, listed))
  if (typeof mayBeWrapped === 'object') return mayBeWrapped
  return {
    status: 'ok',
    entries: readListing(parameters, { ...listed, mayBeWrapped }),
    wasListed: !!listingIn(parameters),
  }
}

/** Agents of which it is known whether they put a listing under a key that repeats the root. */
const wrapping = new Map<string, boolean>()

/**
 * A folder "m" that seems to hold only a folder "m" may be listed under its own name, or hold that folder indeed. For
 * "m/m" the two differ: it isn't there, or its whole path is the key.
 */
async function wrapsListings(
  agent: string,
  server: ServerId,
  { root = '', separator }: { root?: string; separator: Separator },
): Promise<boolean | Failure> {
  const names = namesOf(root, separator)
  if (names.length > 1) return true
  const known = wrapping.get(agent)
  if (known !== undefined) return known

  const inner = { root: [...names, ...names].join(separator), separator }
  const reply = await askAgent(agent, 'server_filetree', { server, root: inner.root, levels: 1 })
  if (reply.status !== 'ok' && !isRefused(reply)) return reply
  const isWrapping = reply.status !== 'ok' || !!unwrapListing(reply.parameters, inner)
  wrapping.set(agent, isWrapping)
  return isWrapping
}
