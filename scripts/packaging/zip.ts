import { crc32, deflateRawSync, inflateRawSync } from 'node:zlib'

const LOCAL = 0x04034b50
const CENTRAL = 0x02014b50
const END = 0x06054b50

const DEFLATED = 8

interface PackOptions {
  /** Stores the files as they are without it. */
  deflate?: boolean
  /** Which files Linux may run. */
  isProgram?(path: string): boolean
}

/** Packs files into a ZIP archive. */
export function packZip(files: Map<string, Buffer>, { deflate, isProgram }: PackOptions = {}): Buffer {
  const bodies: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0

  for (const [path, bytes] of files) {
    const name = Buffer.from(path)
    const packed = deflate ? deflateRawSync(bytes, { level: 9 }) : bytes
    const facts = Buffer.alloc(26) // what both headers share, from the version on
    facts.writeUInt16LE(20, 0)
    facts.writeUInt16LE(0x0800, 2) // names are UTF-8
    facts.writeUInt16LE(deflate ? DEFLATED : 0, 4)
    facts.writeUInt16LE(0x21, 8) // 1 January 1980
    facts.writeUInt32LE(crc32(bytes), 10)
    facts.writeUInt32LE(packed.length, 14)
    facts.writeUInt32LE(bytes.length, 18)
    facts.writeUInt16LE(name.length, 22)

    const place = Buffer.alloc(14)
    place.writeUInt16LE(isProgram?.(path) ? 0o100755 : 0o100644, 8)
    place.writeUInt32LE(offset, 10)
    directory.push(word(CENTRAL), Buffer.from([20, 3]), facts, place, name)
    const body = Buffer.concat([word(LOCAL), facts, name, packed])
    bodies.push(body)
    offset += body.length
  }

  const listed = Buffer.concat(directory)
  const end = Buffer.alloc(18)
  end.writeUInt16LE(files.size, 4)
  end.writeUInt16LE(files.size, 6)
  end.writeUInt32LE(listed.length, 8)
  end.writeUInt32LE(offset, 12)
  return Buffer.concat([...bodies, listed, word(END), end])
}

/** The files of a ZIP archive, by their paths. Throws for anything else. */
export function unpackZip(archive: Buffer): Map<string, Buffer> {
  const end = archive.lastIndexOf(word(END))
  if (end < 0) throw new Error('This is not a ZIP archive')
  const files = new Map<string, Buffer>()
  let entry = archive.readUInt32LE(end + 16)

  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const isDeflated = archive.readUInt16LE(entry + 10) === DEFLATED
    const packedBytes = archive.readUInt32LE(entry + 20)
    const nameLength = archive.readUInt16LE(entry + 28)
    const restLength = archive.readUInt16LE(entry + 30) + archive.readUInt16LE(entry + 32)
    const local = archive.readUInt32LE(entry + 42)
    const path = archive.toString('utf8', entry + 46, entry + 46 + nameLength)
    const start = local + 30 + archive.readUInt16LE(local + 26) + archive.readUInt16LE(local + 28)
    const packed = archive.subarray(start, start + packedBytes)
    if (!path.endsWith('/')) files.set(path, isDeflated ? inflateRawSync(packed) : Buffer.from(packed))
    entry += 46 + nameLength + restLength
  }
  return files
}

function word(value: number) {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}
