/**
 * Agents send a file as it is, or as the only part of a multipart body. Both the host, which reads the body in pieces,
 * and the page, which has it whole, take out of it what the agent holds, byte for byte.
 */

/** As much of a body's begin as its first lines can take, and of its end as what follows the file can. */
export const EDGE_BYTES = 64 * 1024

/** Where the file begins, and how to find its end. */
export interface Wrapping {
  start: number
  /** Closes the part. */
  closing: Uint8Array
}

const ascii = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))
const readAscii = (bytes: Uint8Array) => Array.from(bytes, byte => String.fromCharCode(byte)).join('')

/** Nothing for a body that is the file itself. Throws for a multipart body that can't be read. */
export function findWrapping(contentType: string, head: Uint8Array): Wrapping | undefined {
  const text = readAscii(head)
  const [firstLine = '', secondLine = ''] = text.split('\n', 2)
  const isMultipart =
    /^\s*multipart\//i.test(contentType) || (firstLine.startsWith('--') && /^content-/i.test(secondLine))
  if (!isMultipart) return undefined

  const named = /boundary=(?:"([^"]*)"|([^;]*))/i.exec(contentType)
  const boundary = named ? (named[1] ?? named[2]!).trim() : undefined
  const marker = boundary ? `--${boundary}` : firstLine.startsWith('--') ? firstLine.trim() : undefined
  if (!marker) throw new Error('Could not determine multipart boundary')

  const [, headers, lineBreak] = /^([^]*?)(\r\n|\n)\2/.exec(text) ?? []
  if (headers === undefined) throw new Error('Could not find content start in multipart response')
  return { start: headers.length + 2 * lineBreak!.length, closing: ascii(`${lineBreak}${marker}--`) }
}

const STATUS = ascii('{"status"')

/**
 * How many bytes at the end of a body don't belong to the file. `tail` are its last ones, from the file's begin on. Some
 * agents add their reply, also in place of the closing line. Throws when it says that the file didn't come.
 */
export function countTrailing({ closing }: Wrapping, tail: Uint8Array): number {
  const end = findLast(tail, closing)
  const start = findLast(tail, STATUS)
  const reply = start > end ? readReply(new TextDecoder().decode(tail.subarray(start))) : undefined
  const refusal = reply ? refusalIn(reply) : undefined
  if (refusal) throw new Error(refusal)
  if (end >= 0) return tail.length - end
  return reply ? tail.length - start : 0
}

type Reply = Record<string, unknown>

function readReply(text: string): Reply | undefined {
  try {
    return JSON.parse(text) as Reply
  } catch {
    return undefined
  }
}

/** Why a transfer failed although the agent answered it with HTTP 200; nothing when it went well. */
export function readRefusal(answer: string): string | undefined {
  const reply = readReply(answer)
  return reply ? refusalIn(reply) : undefined
}

function refusalIn({ status, error, details }: Reply) {
  if (status !== 'error') return undefined
  return [error && `[${error}]`, details].filter(Boolean).join(' ') || 'The agent gave no reason'
}

function findLast(bytes: Uint8Array, wanted: Uint8Array) {
  for (let place = bytes.length - wanted.length; place >= 0; place--) {
    if (wanted.every((byte, index) => bytes[place + index] === byte)) return place
  }
  return -1
}
