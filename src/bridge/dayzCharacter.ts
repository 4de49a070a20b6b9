/** Reads the characters that a DayZ server keeps in its players database, one blob each. */

export interface CharacterItem {
  name: string
  slot: string
  /** Per cent. */
  condition: number | null
  /**
   * Null when the state is too short to hold one, or when the number is 100,000 or more.
   */
  quantity: number | null
  /**
   * 32 hexadecimal digits in upper case; empty for a corrupt item.
   */
  persistent_id: string
  children: CharacterItem[]
}

interface CharacterRecord {
  /** Of the inventory; 0 when it has no header. */
  version: number
  position: { x: number; y: number; z: number }
  /** Degrees. */
  orientation: number
  name: string
  stats: Record<string, number>
  vitals: CharacterVitals
  items: CharacterItem[]
}

/**
 * In the order in which the blob stores them: readVitals names the values by position, so
 * reordering this list would mislabel them.
 */
const STATES = [
  'blood',
  'health',
  'hunger',
  'hydration',
  'temperature',
  'energy',
  'shock',
  'unknown',
] as const
type State = (typeof STATES)[number]

type CharacterVitals = { state_raw: number[]; bleeding: boolean; broken_bones: boolean } & Record<
  `${State}_raw` | `${State}_pct`,
  number
>

/**
 * Compared as a little-endian uint32, so the bytes 8E 00 00 00 end the statistics.
 */
const STATS_END = 142
const MIN_ITEM_BYTES = 24
const PERSISTENT_ID_BYTES = 16

/** Throws when the blob is cut off or holds no statistics or inventory. */
export function parseCharacter(blob: Uint8Array): CharacterRecord {
  // All parts share this one cursor, and each starts where the one before has left it, so the
  // calls have to stay in the order of the blob.
  const reader = new BlobReader(blob)
  reader.skip(2)
  const orientation = round((reader.uint16() / 65_535) * 360, 2)
  // The third coordinate comes second in the blob: 1234.5, 20.25, 7000 gives x 1234.5, z 20.25 and
  // y 7000.
  const [x, z, y] = [reader.swappedFloat(), reader.swappedFloat(), reader.swappedFloat()]
  const name = reader.text()
  const stats = readStats(reader)
  const vitals = readVitals(reader)
  const { version, items } = readInventory(reader)
  return {
    version,
    position: { x: round(x, 2), y: round(y, 2), z: round(z, 2) },
    orientation,
    name,
    stats,
    vitals,
    items,
  }
}

/**
 * Looks for the end mark first, byte by byte, then reads pairs of name and float up to it.
 */
function readStats(reader: BlobReader) {
  let end = reader.position
  while (reader.peekUint32(end) !== STATS_END) {
    if (++end > reader.length - 4) throw new Error('0x8E sentinel not found')
  }
  const stats: [string, number][] = []
  while (reader.remaining >= 5 && reader.position < end) {
    const nameLength = reader.peekByte(reader.position)
    // An empty name, or a pair that would reach past the mark, ends the list, and the pairs read
    // so far are kept. "playtime" needs 1 + 8 + 4 = 13 bytes.
    if (nameLength === 0 || reader.position + 1 + nameLength + 4 > end) break
    stats.push([reader.text(), round(reader.float32(), 3)])
  }
  // Goes on behind the mark even when the pairs stopped short of it; the vitals start there.
  reader.position = end + 4
  return Object.fromEntries(stats)
}

function readVitals(reader: BlobReader): CharacterVitals {
  const state_raw = STATES.map(() => reader.uint16())
  // The full range of a uint16 is 100 per cent: 65,535 / 655.35 = 100, and 32,768 gives 50.
  const states = STATES.flatMap((state, i) => [
    [`${state}_raw`, state_raw[i]],
    [`${state}_pct`, round(state_raw[i]! / 655.35, 2)],
  ])
  if (reader.remaining >= 4) reader.skip(4)
  // A flag whose byte is absent counts as false. Each call uses up a byte, so bleeding has to be
  // read before broken_bones.
  const readFlag = () => reader.remaining > 0 && reader.uint8() !== 0
  return { state_raw, ...Object.fromEntries(states), bleeding: readFlag(), broken_bones: readFlag() }
}

/** Nothing says where the inventory starts: it is where the bytes look like its header or its first item. */
function readInventory(reader: BlobReader) {
  const { length, position: start } = reader
  // A header is a uint16 version and a uint32 count, with the first item 6 bytes on. This search
  // comes first because the one below would find the same item but lose the version and the stated
  // count.
  for (let at = start; at < length - 12; at++) {
    const count = reader.peekUint32(at + 2)
    if (count < 1 || count > 200 || !looksLikeItem(reader, at + 6)) continue
    reader.position = at
    return { version: reader.uint16(), items: readItems(reader, reader.uint32()) }
  }
  for (let at = start; at < length - MIN_ITEM_BYTES; at++) {
    if (!looksLikeItem(reader, at)) continue
    reader.position = at
    return { version: 0, items: readItems(reader, countItems(reader, at)) }
  }
  throw new Error('Inventory start not found')
}

function countItems(reader: BlobReader, first: number) {
  let count = 0
  for (let at = first; looksLikeItem(reader, at); at += 4 + reader.peekUint32(at)) {
    // looksLikeItem measures the body from its length field, not from behind it, so it lets a body
    // reach up to 4 bytes past the end. That is caught here.
    if (at + 4 + reader.peekUint32(at) > reader.length) throw new Error('Truncated blob')
    count++
  }
  return count
}

/**
 * Asks for a length that fits and a name of 1 to 63 printable ASCII characters. It only peeks, so
 * the cursor stays where it is.
 */
function looksLikeItem(reader: BlobReader, at: number) {
  if (at + 13 >= reader.length) return false
  const bodyLength = reader.peekUint32(at)
  const nameLength = reader.peekByte(at + 4)
  if (bodyLength < MIN_ITEM_BYTES || bodyLength > reader.length - at) return false
  if (nameLength < 1 || nameLength > 63 || at + 5 + nameLength >= reader.length) return false
  for (let i = at + 5; i < at + 5 + nameLength; i++) {
    if (reader.peekByte(i) < 32 || reader.peekByte(i) > 126) return false
  }
  return true
}

/** A damaged count ends with the bytes: every item, a corrupt one too, uses up at least one. */
function readItems(reader: BlobReader, count: number) {
  const items: CharacterItem[] = []
  while (items.length < count && reader.remaining > 0) items.push(readItem(reader))
  return items
}

const corruptItem = (): CharacterItem => ({
  name: '(corrupt)',
  slot: '',
  condition: null,
  quantity: null,
  persistent_id: '',
  children: [],
})

function readItem(reader: BlobReader): CharacterItem {
  // Two leading ones mark 16 extra bytes before the item. They can't be mistaken for a body
  // length, since 1 is below the minimum.
  const hasMarks = reader.remaining >= 16 && reader.peekUint32(reader.position) === 1
  if (hasMarks && reader.peekUint32(reader.position + 4) === 1) reader.skip(16)

  const bodyLength = readBodyLength(reader)
  if (bodyLength === null) {
    // Using up the rest makes readItems stop, whatever number of items is still due.
    reader.skip(reader.remaining)
    return corruptItem()
  }
  // The outer cursor is past the whole body before anything in it is read, so damage inside costs
  // this item alone and not those after it.
  const body = new BlobReader(reader.bytes(bodyLength))
  try {
    return readItemBody(body)
  } catch {
    return corruptItem()
  }
}

/** After damage the next plausible length close by counts. */
function readBodyLength(reader: BlobReader): number | null {
  if (reader.remaining < 4) return null
  const bodyLength = reader.uint32()
  if (bodyLength >= MIN_ITEM_BYTES && bodyLength <= reader.remaining) return bodyLength

  const searchEnd = Math.min(64, reader.remaining - 4)
  for (let offset = 1; offset < searchEnd; offset++) {
    const found = reader.peekUint32(reader.position + offset)
    if (found < MIN_ITEM_BYTES || found > reader.remaining - offset) continue
    reader.skip(offset + 4)
    // The search left the 4 bytes of the length itself out of account, so the body found may still
    // be too long for what remains.
    return found <= reader.remaining ? found : null
  }
  return null
}

function readItemBody(body: BlobReader): CharacterItem {
  const name = body.text()
  body.skip(6)
  const slot = body.text()
  const stated = body.uint32()
  // With an implausible length the rest of the body is taken as state, which leaves no children.
  // If even the id doesn't fit into it, the next read throws and readItem answers with a corrupt
  // item.
  const stateLength = stated < PERSISTENT_ID_BYTES || stated > body.remaining ? body.remaining : stated
  const state = new BlobReader(body.bytes(stateLength))
  const id = state.bytes(PERSISTENT_ID_BYTES)
  const condition =
    state.remaining > 0 ? ([100, 80, 60, 40, 20, 0][state.peekByte(state.position)] ?? null) : null
  const quantity = state.remaining >= 5 ? state.peekUint32(state.position + 1) : null
  return {
    name,
    slot,
    condition,
    quantity: quantity !== null && quantity < 100_000 ? quantity : null,
    persistent_id: Array.from(id, byte => byte.toString(16).padStart(2, '0'))
      .join('')
      .toUpperCase(),
    children: body.remaining >= 4 ? readItems(body, body.uint32()) : [],
  }
}

function round(value: number, digits: number) {
  return Math.round(value * 10 ** digits) / 10 ** digits
}

/** A cursor over little-endian bytes. */
class BlobReader {
  position = 0
  private readonly view: DataView

  constructor(private readonly blob: Uint8Array) {
    // The offset matters: a blob may be a window into a larger buffer, as those from bytes() are.
    this.view = new DataView(blob.buffer, blob.byteOffset, blob.byteLength)
  }

  get length() {
    return this.blob.length
  }

  get remaining() {
    return this.length - this.position
  }

  /** Moves on and tells where it stood. */
  skip(count: number) {
    // Checked before moving, so a failed read leaves the cursor in place. The typed reads below
    // all pass through here.
    if (count > this.remaining) throw new Error('Truncated blob')
    this.position += count
    return this.position - count
  }

  bytes(count: number) {
    const start = this.skip(count)
    // A view of the same memory, not a copy.
    return this.blob.subarray(start, start + count)
  }

  uint8 = () => this.view.getUint8(this.skip(1))
  uint16 = () => this.view.getUint16(this.skip(2), true)
  uint32 = () => this.view.getUint32(this.skip(4), true)
  float32 = () => this.view.getFloat32(this.skip(4), true)

  /** Its two halves are stored in the wrong order. */
  swappedFloat() {
    const [a, b, c, d] = this.bytes(4) as unknown as [number, number, number, number]
    return new DataView(Uint8Array.of(c, d, a, b).buffer).getFloat32(0, true)
  }

  text() {
    return new TextDecoder().decode(this.bytes(this.uint8()))
  }

  /**
   * Peeks don't move the cursor and give 0 past the end, so the searches can look ahead without a
   * bounds check at each step.
   */
  peekByte = (at: number) => this.blob[at] ?? 0
  peekUint32 = (at: number) => (at + 4 <= this.length ? this.view.getUint32(at, true) : 0)
}
