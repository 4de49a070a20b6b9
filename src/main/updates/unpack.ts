import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { crc32, inflateRaw } from 'node:zlib'
import { resolveInside } from '../shell/resolveInside'

const END = Buffer.from('PK\x05\x06')
const DEFLATED = 8
/** Each file waits for the disk, so several do at a time. */
const WRITERS = 16

/** Unpacks what a ZIP archive holds in its one outer folder. Files never land outside of the target. */
export async function unpack(archive: Buffer, target: string) {
  // All paths are checked before the first file is written.
  const files = readDirectory(archive).map(entry => {
    const inner = entry.path.slice(entry.path.indexOf('/') + 1)
    return { ...entry, path: resolveInside(target, inner) }
  })
  const left = files.values()
  async function write() {
    for (const { path, packed, isDeflated, sum, isProgram } of left) {
      const content = isDeflated ? await promisify(inflateRaw)(packed) : packed
      if (crc32(content) !== sum) throw new Error(`The archive is damaged at ${path}`)
      await mkdir(dirname(path), { recursive: true })
      // On the disk for sure before anything relies on it, even when the power fails.
      await writeFile(path, content, { flush: true, mode: isProgram ? 0o755 : 0o644 })
    }
  }
  // Whoever removes the target after a failure must not meet files that are still written.
  const outcomes = await Promise.allSettled(Array.from({ length: WRITERS }, write))
  const failed = outcomes.find(outcome => outcome.status === 'rejected')
  if (failed) throw failed.reason
}

function readDirectory(archive: Buffer) {
  const end = archive.lastIndexOf(END)
  if (end < 0) throw new Error('This is not a ZIP archive')

  const entries = []
  let at = archive.readUInt32LE(end + 16)
  for (let left = archive.readUInt16LE(end + 10); left > 0; left--) {
    const pathLength = archive.readUInt16LE(at + 28)
    const path = archive.toString('utf8', at + 46, at + 46 + pathLength)
    const header = archive.readUInt32LE(at + 42)
    const start = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
    entries.push({
      path,
      packed: archive.subarray(start, start + archive.readUInt32LE(at + 20)),
      isDeflated: archive.readUInt16LE(at + 10) === DEFLATED,
      sum: archive.readUInt32LE(at + 16),
      isProgram: ((archive.readUInt32LE(at + 38) >>> 16) & 0o100) !== 0,
    })
    at += 46 + pathLength + archive.readUInt16LE(at + 30) + archive.readUInt16LE(at + 32)
  }
  return entries.filter(entry => !entry.path.endsWith('/'))
}
