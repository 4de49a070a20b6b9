/** A player of a DayZ players database, found by their id among its bytes. */
export interface PlayerEntry {
  /** Counts from 1, in the order of discovery. */
  id: number
  uid: string
  /** The character, as `parseCharacter` reads it; empty when none was found near the id. */
  data: Uint8Array
}

const SIGNATURE = 'SQLite format 3'
const PAGE_SIZE_AT = 16
const PAGE_COUNT_AT = 28

/** Ids as the game writes them. Letters before them belong to what the database keeps beside them. */
const UID = /[A-Za-z0-9+/_-]{43}=/g
const LIKE_UID = /[A-Za-z0-9+/_-]{42,44}={0,2}/g
/** Tried one after the other where the pages tell nothing. */
const LOOSE_UIDS = [
  LIKE_UID,
  /[A-Za-z0-9+/]{40,}={0,2}/g,
  /[A-Za-z0-9_-]{40,44}/g,
  /\b[A-Za-z0-9+/_-]{40,46}\b/g,
]

/** Looks for players without a database engine, so that a damaged file shows them too. */
export function scanPlayers(file: Uint8Array): PlayerEntry[] {
  if (textOf(file.subarray(0, 16)).slice(0, SIGNATURE.length) !== SIGNATURE)
    throw new Error('Not a valid SQLite3 database file')

  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const stated = file.length >= PAGE_SIZE_AT + 2 ? view.getUint16(PAGE_SIZE_AT) : 0
  const pageSize = stated === 1 ? 65_536 : stated
  const pageCount = file.length >= PAGE_COUNT_AT + 4 ? view.getUint32(PAGE_COUNT_AT) : 0

  /** Where the page of each id begins; a later page replaces an earlier one. */
  function findInPages(find: (text: string, bytes: Uint8Array) => string[]) {
    const found = new Map<string, number>()
    for (let page = 0; page < pageCount && pageSize > 0; page++) {
      const start = page * pageSize
      if (start >= file.length) break
      const bytes = file.subarray(start, start + pageSize)
      for (const uid of find(textOf(bytes), bytes)) found.set(uid, start)
    }
    return found
  }

  let uids = findInPages(text => text.match(UID) ?? [])
  if (!uids.size)
    uids = findInPages((text, bytes) => [...(text.match(LIKE_UID) ?? []), ...scanRuns(bytes, text)])
  if (!uids.size) return scanWhole(file)

  return [...uids].map(([uid, start], index) => {
    // The character stands behind the id in the same row.
    const at = start + textOf(file.subarray(start, start + pageSize)).indexOf(uid) + uid.length
    return { id: index + 1, uid, data: file.slice(at, at + 2_000) }
  })
}

/** One character for each byte. */
function textOf(bytes: Uint8Array): string {
  let text = ''
  const step = 32_768
  for (let at = 0; at < bytes.length; at += step)
    text += String.fromCharCode(...bytes.subarray(at, at + step))
  return text
}

const isIn = (from: string, to: string) => (byte: number) =>
  byte >= from.charCodeAt(0) && byte <= to.charCodeAt(0)
const ranges = [isIn('A', 'Z'), isIn('a', 'z'), isIn('0', '9')]
const EQUALS = 0x3d
/** By byte: whether it can stand in an id. */
const inRun = Array.from(
  { length: 256 },
  (_, byte) => ranges.some(range => range(byte)) || '+/-_='.includes(String.fromCharCode(byte)),
)

/** Runs of the right length that the pattern cuts elsewhere. */
function scanRuns(bytes: Uint8Array, text: string): string[] {
  const found: string[] = []
  for (let at = 0; at < bytes.length - 40;) {
    let end = at
    let hasEquals = false
    for (; end < bytes.length && end - at < 48 && inRun[bytes[end]!]; end++)
      hasEquals ||= bytes[end] === EQUALS
    const isUid = end - at >= 40 && end - at <= 46 && (!hasEquals || bytes[end - 1] === EQUALS)
    if (isUid) found.push(text.slice(at, end))
    // Shorter runs hold no id wherever they are looked at from.
    at = isUid ? end : end - at < 40 ? end + 1 : at + 1
  }
  return found
}

/** For files whose pages hold no ids: everything is searched, with more and more patience. */
function scanWhole(file: Uint8Array): PlayerEntry[] {
  const text = textOf(file)
  if (!/players/i.test(text)) return []

  let uids = [...new Set(text.match(UID))]
  const patterns = uids.length ? [] : LOOSE_UIDS
  for (const found of patterns.flatMap(pattern => text.match(pattern) ?? [])) {
    const isUid = found.length >= 40 && found.length <= 46
    // A later pattern finds a part of the same id once more.
    if (isUid && !uids.some(uid => uid.includes(found))) uids.push(found)
  }
  if (!uids.length) uids = [...new Set(scanRuns(file, text))]
  return uids.map((uid, index) => ({
    id: index + 1,
    uid,
    data: cutLooseBlob(file, text.indexOf(uid), uid.length),
  }))
}

function cutLooseBlob(file: Uint8Array, uidAt: number, uidLength: number): Uint8Array {
  const last = Math.min(file.length, uidAt + uidLength + 2_000) - 10
  for (let at = Math.max(0, uidAt - 2_000); at < last; at++) {
    const byte = file[at]!
    const isStart =
      byte === 2 || (byte === 0 && file[at + 1] !== 0) || (at > uidAt && byte >= 2 && byte <= 127)
    if (isStart && file.subarray(at, at + 50).some(byte => byte >= 1 && byte <= 254))
      return file.slice(at, endOfLooseBlob(file, at))
  }
  return new Uint8Array()
}

function endOfLooseBlob(file: Uint8Array, start: number): number {
  for (let at = start + 100; at < Math.min(start + 5_000, file.length - 1); at++) {
    if (file[at] === 0 && file[at + 1] === 0) return at
    if (at - start > 1_000 && file[at]! < 32) return at
  }
  return Math.min(start + 3_000, file.length)
}
