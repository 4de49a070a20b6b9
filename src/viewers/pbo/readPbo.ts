/** What the list at the head of a PBO archive says about an entry. */
interface PboEntry {
  filename: string
  /** How the entry is packed. */
  mime_type: string
  original_size: number
  offset: number
  timestamp: number
  datasize: number
}

interface PboArchive {
  /** The archive's own values, in order; a last key can lack its value. */
  meta: [key: string, value?: string][]
  files: PboEntry[]
}

const FIELDS_BYTES = 20
const HEADER_VALUES = 'sreV'
/** Packed contents; some tools write it at the head too. */
const PACKED = 'srpC'

/** Reads the list of an archive's entries; their contents are left alone. */
export function readPbo(archive: Uint8Array): PboArchive {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.byteLength)
  let position = 0

  function readText() {
    const end = archive.indexOf(0, position)
    const bytes = archive.subarray(position, end < 0 ? archive.length : end)
    position = Math.min(archive.length, position + bytes.length + 1)
    return Array.from(bytes, byte => String.fromCharCode(byte)).join('')
  }

  function readEntry(): PboEntry | undefined {
    const filename = readText()
    if (archive.length - position < FIELDS_BYTES) return undefined
    const mime_type = String.fromCharCode(...archive.subarray(position, position + 4))
    const [original_size, offset, timestamp, datasize] = [4, 8, 12, 16].map(at =>
      view.getUint32(position + at, true),
    ) as [number, number, number, number]
    position += FIELDS_BYTES
    return { filename, mime_type, original_size, offset, timestamp, datasize }
  }

  function readValues() {
    const texts: string[] = []
    for (let text = readText(); text; text = readText()) texts.push(text)
    const pairs: [string, string?][] = []
    for (let at = 0; at < texts.length; at += 2) pairs.push([texts[at]!, texts[at + 1]])
    return pairs
  }

  const first = readEntry()
  if (!first) throw new Error('The archive is too short to hold an entry')
  const isHead = first.mime_type === HEADER_VALUES || (first.mime_type === PACKED && !first.filename)
  const meta = isHead ? readValues() : []

  const files = new Map<string, PboEntry>()
  if (!isHead && first.filename) files.set(first.filename, first)
  for (let entry = readEntry(); entry?.filename; entry = readEntry()) files.set(entry.filename, entry)
  return { meta, files: [...files.values()] }
}
