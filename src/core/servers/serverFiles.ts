import { getConnection } from '../connections/registry'

/** A file or folder below a server's folder. */
export interface ListedEntry {
  name: string
  /** From the server's folder on, in the spelling of its host. */
  path: string
  isFolder: boolean
  /** What the folder holds, as deep as the agent was asked to list. */
  entries: ListedEntry[]
  /** Only there when the agent was asked to `expand`. */
  facts?: FileFacts
}

export interface FileFacts {
  mimetype?: string
  /** In bytes. */
  file_size?: number
  /** In seconds since 1970. */
  modified?: number
}

export type Separator = '/' | '\\'

/** What stands between the names of a path on the agent's host. */
export const separatorOf = (agent: string): Separator =>
  getConnection(agent)?.systemInfo?.os?.family === 'windows' ? '\\' : '/'

/** Windows understands both separators; on Linux a name may hold a backslash. */
export const namesOf = (path: string, separator: Separator) =>
  path.split(separator === '/' ? /\/+/ : /[\\/]+/).filter(name => name !== '')

export const baseName = (path: string, separator: Separator) => namesOf(path, separator).at(-1) ?? ''

/** The folder that holds what lies at the path; empty for the server's own. */
export const folderOf = (path: string, separator: Separator) =>
  namesOf(path, separator).slice(0, -1).join(separator)

/** The path of something in a folder of the server; an empty folder is the server's own. */
export const pathIn = (folder: string, name: string, separator: Separator) =>
  folder ? `${folder}${separator}${name}` : name

/** Whether something is at the path, or in a folder there. */
export const isWithin = (path: string, place: string, separator: Separator) =>
  isSameName(path.slice(0, place.length), place, separator) &&
  (path.length === place.length || path.startsWith(separator, place.length))

/** Where something lies after `from` has become `to`, if it was that or lay in it. */
export const movedPath = (path: string, from: string, to: string, separator: Separator) =>
  isWithin(path, from, separator) ? to + path.slice(from.length) : path

/**
 * The agent keeps each server in a folder of its id: a text with paths into one, as they read for another server. In
 * launch parameters a path may also follow the name of one after a blank.
 */
export const movedDeployment = (text: string, from: string, to: string, separator: Separator) =>
  text.replace(
    // Without the first look ahead, and the look back before the blanks, the search would begin anew at each of many.
    /(?=deployments)(?<=^|[\\/"'=]|(?:^|\s)-[\w-]+\s+)(deployments[\\/]+)([^\\/"']+?)(?=[\\/"']|(?<!\s)(?:\s+-|\s*$))/gi,
    (path, parent: string, id: string) => (isSameName(id, from, separator) ? parent + to : path),
  )

export function listingIn(parameters: unknown) {
  const { filetree, files, tree } = (parameters ?? {}) as Record<string, unknown>
  return filetree ?? files ?? tree
}

/** What stands between the names in a listing, as far as it holds whole paths of what lies in folders. */
export function separatorIn(parameters: unknown, root = ''): Separator | undefined {
  const signAfter = (folder: string, listing: unknown): Separator | undefined => {
    for (const [path, value] of membersOf(listing)) {
      const sign = folder && isSameName(path.slice(0, folder.length), folder, '\\') && path[folder.length]
      if (sign === '/' || sign === '\\') return sign
      const inner = isFolder(value) && signAfter(path, value)
      if (inner) return inner
    }
    return undefined
  }
  return signAfter(namesOf(root, '/')[0] ?? '', listingIn(parameters))
}

interface Listed {
  /** The folder that was asked for. */
  root?: string
  separator?: Separator
}

/** What lies under the one key that repeats the root; nothing when the answer has another form. */
export function unwrapListing(parameters: unknown, { root = '', separator = '/' }: Listed = {}) {
  const folder = namesOf(root, separator)
  const [first, ...others] = membersOf(listingIn(parameters))
  const isWrapped =
    first &&
    !others.length &&
    folder.length > 0 &&
    isSamePath(namesOf(first[0], separator), folder, separator) &&
    isFolder(first[1])
  return isWrapped ? first[1] : undefined
}

/**
 * Reads the answer to `server_filetree` for the folder `root`. Agents name what lies there by full paths or by bare
 * names, may put it all under one key that repeats the root (unless they are known not to), and some send a list.
 */
export function readListing(
  parameters: unknown,
  { root = '', separator = '/', mayBeWrapped = true }: Listed & { mayBeWrapped?: boolean } = {},
): ListedEntry[] {
  const inner = mayBeWrapped ? unwrapListing(parameters, { root, separator }) : undefined
  return readFolder(inner ?? listingIn(parameters), namesOf(root, separator), separator)
}

function readFolder(listing: unknown, folder: string[], separator: Separator): ListedEntry[] {
  return membersOf(listing).map(([key, value]) => {
    const names = namesOf(key, separator)
    const isFullPath =
      names.length > folder.length && isSamePath(names.slice(0, folder.length), folder, separator)
    const path = [...folder, ...(isFullPath ? names.slice(folder.length) : names)]
    const facts = factsOf(value)
    return {
      name: path.at(-1) ?? '',
      path: path.join(separator),
      isFolder: isFolder(value),
      entries: isFolder(value) ? readFolder(value, path, separator) : [],
      ...(facts && { facts }),
    }
  })
}

function membersOf(listing: unknown): [string, unknown][] {
  if (Array.isArray(listing)) {
    return listing.flatMap((entry): [string, unknown][] => {
      const name = typeof entry === 'string' ? entry : (entry?.path ?? entry?.name)
      return typeof name === 'string' ? [[name, true]] : []
    })
  }
  return isObject(listing) ? Object.entries(listing) : []
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** An expanded file is an object too; a folder has no size of its own, only entries that are no numbers. */
const factsOf = (value: unknown): FileFacts | undefined =>
  isObject(value) && 'file_size' in value && typeof value.file_size === 'number'
    ? (value as FileFacts)
    : undefined

const isFolder = (value: unknown) => isObject(value) && !factsOf(value)

/** Windows takes names that differ in case for one. */
export const isSameName = (one: string, other: string, separator: Separator) =>
  separator === '/' ? one === other : one.toLowerCase() === other.toLowerCase()

const isSamePath = (one: string[], other: string[], separator: Separator) =>
  one.length === other.length && one.every((name, place) => isSameName(name, other[place]!, separator))
