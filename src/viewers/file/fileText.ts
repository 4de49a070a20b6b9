import { fromBase64 } from '@/core/values/base64'
import { PLACEHOLDER } from './viewerContract'

interface FileText {
  text: string
  /** Written back, the text gives the same bytes. Not so for pictures, archives and other encodings. */
  isExact: boolean
}

/** A file that was read, and as it came, in Base64. */
export interface ReadFile extends FileText {
  raw: string
}

/**
 * Reads a file that came in Base64. A byte-order mark stays part of the text. Of one that goes on where it ended
 * `before`, only the rest is read: logs have many megabytes.
 */
export function readFileText(raw: string, before?: ReadFile): FileText {
  const added = before?.isExact ? bytesAfter(before.raw, raw) : undefined
  if (added) {
    const more = decode(added)
    if (more.isExact) return { text: before!.text + more.text, isExact: true }
  }
  return decode(fromBase64(raw))
}

function decode(bytes: Uint8Array<ArrayBuffer>): FileText {
  try {
    return { text: new TextDecoder('utf-8', { ignoreBOM: true, fatal: true }).decode(bytes), isExact: true }
  } catch {
    return { text: new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes), isExact: false }
  }
}

/** What one Base64 text holds after all that the other one does. The last four signs can stand for less than three bytes. */
function bytesAfter(shorter: string, longer: string) {
  const place = Math.max(0, shorter.length - 4)
  if (!longer.startsWith(shorter.slice(0, place))) return undefined
  const end = fromBase64(shorter.slice(place))
  const rest = fromBase64(longer.slice(place))
  return end.every((byte, index) => byte === rest[index]) ? rest.subarray(end.length) : undefined
}

const BEGINNING = 8_000

/** Whether it is a picture, an archive or the like. What is only written in another encoding can still be read. */
export const isBinary = ({ text, isExact }: FileText) =>
  !isExact && (text === PLACEHOLDER || text.slice(0, BEGINNING).includes('\0'))

/**
 * Whether a person may change it. UTF-16 without a mark reads as a text with a NUL beside each letter, and a letter typed
 * there would destroy the file.
 */
export const isEditable = ({ text, isExact }: FileText) => isExact && !text.slice(0, BEGINNING).includes('\0')

/** With the line ends of the agent's host, whatever they were. */
export const withLineEnds = (text: string, isWindows: boolean) =>
  text.replace(/\r\n?|\n/g, isWindows ? '\r\n' : '\n')

/** Saving writes the line ends of the host, so theirs make no difference. */
export const isSameText = (one: string, other: string) =>
  one === other || withLineEnds(one, false) === withLineEnds(other, false)
