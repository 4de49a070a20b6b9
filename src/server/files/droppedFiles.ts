/** One file or empty folder that was dropped or pasted. */
export interface DroppedItem {
  /** Below the folder that it is dropped into, with "/" between the names. */
  path: string
  /** Missing for an empty folder. */
  file?: File
}

/**
 * Reads what a drop brings, folders with all that they hold. Call it straight in the event's handler: the browser
 * takes its data back afterwards.
 */
export function readDrop(dropped: DataTransfer): Promise<DroppedItem[]> {
  const entries = [...dropped.items].flatMap(item => {
    const entry = item.kind === 'file' ? item.webkitGetAsEntry() : null
    return entry ? [entry] : []
  })
  if (entries.some(entry => entry.isDirectory)) return readEntries(entries, '')
  return Promise.resolve([...dropped.files].map(file => ({ path: file.name, file })))
}

async function readEntries(entries: FileSystemEntry[], prefix: string): Promise<DroppedItem[]> {
  const items: DroppedItem[] = []
  for (const entry of entries) {
    const path = prefix + entry.name
    if (isDirectory(entry)) {
      const inside = await readEntries(await listDirectory(entry), `${path}/`)
      for (const item of inside.length ? inside : [{ path }]) items.push(item)
    } else {
      items.push({ path, file: await fileOf(entry as FileSystemFileEntry) })
    }
  }
  return items
}

const isDirectory = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory

const fileOf = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject))

/** The browser hands out a hundred entries at a time, and none at the end. */
async function listDirectory(directory: FileSystemDirectoryEntry) {
  const reader = directory.createReader()
  const entries: FileSystemEntry[] = []
  for (;;) {
    const batch = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    )
    if (!batch.length) return entries
    entries.push(...batch)
  }
}
