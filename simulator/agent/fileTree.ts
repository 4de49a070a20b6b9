/** A file of a simulated host; a folder has no `bytes`. */
interface Entry {
  bytes?: Buffer
  modified: Date
}

type Listing = { [name: string]: Listing | FileFacts | true }
interface FileFacts {
  mimetype: string
  file_size: number
  /** Unix seconds. */
  modified: number
}

interface ListingOptions {
  root?: string
  /** 1 lists the direct entries only; without it, everything. */
  levels?: number
  /** Tell size, kind and time of every file. */
  expand?: boolean
  separator?: '/' | '\\'
  /** Agents differ in how they name what lies below `root`. */
  form?: 'full' | 'bare' | 'wrapped'
}

/**
 * The files below one server's folder, kept in memory. Paths use "/" here. As on a real host, only Windows understands
 * the other separator too, and takes names that differ in case for one.
 */
export class FileTree {
  private entries = new Map<string, Entry>()

  constructor(private readonly separator: '/' | '\\' = '/') {}

  write(path: string, content: string | Buffer, modified = new Date()) {
    const name = this.spell(path)
    if (name === '') throw new Error('A file needs a name')
    this.makeFolder(parentOf(name))
    this.entries.set(name, { bytes: Buffer.from(content), modified })
  }

  append(path: string, text: string) {
    this.write(path, Buffer.concat([this.read(path) ?? Buffer.alloc(0), Buffer.from(text)]))
  }

  read(path: string): Buffer | undefined {
    return this.entries.get(this.spell(path))?.bytes
  }

  text(path: string): string | undefined {
    return this.read(path)?.toString('utf8')
  }

  has(path: string) {
    const name = this.spell(path)
    return name === '' || this.entries.has(name)
  }

  isFolder(path: string) {
    return this.has(path) && this.read(path) === undefined
  }

  makeFolder(path: string) {
    const name = this.spell(path)
    if (name === '' || this.entries.has(name)) return
    this.makeFolder(parentOf(name))
    this.entries.set(name, { modified: new Date() })
  }

  /** Removes a file, or a folder with all that it holds. */
  remove(path: string): boolean {
    const paths = this.under(path)
    for (const name of paths) this.entries.delete(name)
    return paths.length > 0
  }

  move(from: string, to: string): boolean {
    const source = this.spell(from)
    const wanted = plainPath(to, this.separator)
    const target = [this.spell(parentOf(wanted)), wanted.split('/').at(-1)].filter(Boolean).join('/')
    if (!this.entries.has(source) || isWithin(target, source)) return source === target
    const moved = this.under(source).map(name => [name, this.entries.get(name)!] as const)
    for (const [name] of moved) this.entries.delete(name)
    this.remove(target)
    this.makeFolder(parentOf(target))
    for (const [name, entry] of moved) this.entries.set(target + name.slice(source.length), entry)
    return true
  }

  /** Every file at or below the path, with "/" between the names. */
  files(path = ''): string[] {
    return this.under(path).filter(name => this.entries.get(name)!.bytes)
  }

  size(path = ''): number {
    return this.files(path).reduce((sum, name) => sum + this.read(name)!.length, 0)
  }

  copy(): FileTree {
    const tree = new FileTree(this.separator)
    tree.entries = new Map(this.entries)
    return tree
  }

  list(options: ListingOptions = {}): Listing {
    const { separator = this.separator, form = 'full' } = options
    const root = this.spell(options.root ?? '')
    const spell = (path: string) => {
      const shown = root !== '' && form !== 'full' ? path.slice(path.lastIndexOf('/') + 1) : path
      return shown.replaceAll('/', separator)
    }
    const listFolder = (folder: string, levelsLeft: number): Listing => {
      const listing: Listing = {}
      for (const [path, entry] of this.entries) {
        if (parentOf(path) !== folder) continue
        if (!entry.bytes) listing[spell(path)] = levelsLeft > 1 ? listFolder(path, levelsLeft - 1) : {}
        else listing[spell(path)] = options.expand ? factsOf(path, entry) : true
      }
      return listing
    }
    const listing = listFolder(root, options.levels ?? Infinity)
    return root !== '' && form === 'wrapped' ? { [root.replaceAll('/', separator)]: listing } : listing
  }

  /** The path as it is written already, if the host takes it for the same. */
  private spell(path: string): string {
    const name = plainPath(path, this.separator)
    if (this.separator === '/' || name === '' || this.entries.has(name)) return name
    const known = [...this.entries.keys()].find(entry => entry.toLowerCase() === name.toLowerCase())
    return known ?? [this.spell(parentOf(name)), name.split('/').at(-1)].filter(Boolean).join('/')
  }

  private under(path: string): string[] {
    const name = this.spell(path)
    return [...this.entries.keys()].filter(entry => isWithin(entry, name))
  }
}

/** One spelling for every path; throws for a path that leaves the folder. */
export function plainPath(path: string, separator: '/' | '\\'): string {
  const names = path.split(separator === '/' ? /\/+/ : /[\\/]+/).filter(name => name !== '' && name !== '.')
  if (names.includes('..')) throw new Error(`The path leaves the server's folder: ${path}`)
  return names.join('/')
}

function parentOf(path: string) {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')))
}

function isWithin(path: string, folder: string) {
  return folder === '' || path === folder || path.startsWith(`${folder}/`)
}

const mimetypes: Record<string, string> = {
  cfg: 'text/plain',
  json: 'application/json',
  log: 'text/plain',
  png: 'image/png',
  txt: 'text/plain',
  xml: 'text/xml',
  zip: 'application/zip',
}

function factsOf(path: string, entry: Entry): FileFacts {
  const ending = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  return {
    mimetype: mimetypes[ending] ?? 'application/octet-stream',
    file_size: entry.bytes!.length,
    modified: Math.floor(entry.modified.getTime() / 1000),
  }
}
