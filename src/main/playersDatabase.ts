import { runInNewContext } from 'node:vm'
import type { PlayersDatabase } from '@/bridge/channels'
import { parseCharacter } from '@/bridge/dayzCharacter'
import { SECOND } from './time'

type Row = Record<string, string | number | Uint8Array | null>

/** Bytes 18 and 19 of an SQLite file; 2 means that a log beside the file belongs to it. */
const JOURNAL_MODE = { offset: 18, length: 2, withoutLog: 1 }

/** The whole host waits meanwhile, and a file can be made to go on for ever in more ways than can be looked for. */
const READ_TIMEOUT_MS = 10 * SECOND

/**
 * Reads all players of a DayZ players database. With a `diagnosticUid` the log tells what that player's blob
 * holds, to find out why a character doesn't load.
 */
export async function readPlayersDatabase(
  databaseBase64: string,
  diagnosticUid?: string,
): Promise<PlayersDatabase | false> {
  try {
    const rows = await readPlayers(Buffer.from(databaseBase64, 'base64'))
    console.log(`[dzGetPlayersCount] Found ${rows.length} player(s)`)
    const diagnosed = diagnosticUid && rows.find(row => row.UID === diagnosticUid)
    if (diagnosed) logCharacter(diagnosed.Data)
    return { rows: rows.map(toPlainRow) }
  } catch (cause) {
    console.error('[dzGetPlayersCount] The players database could not be read:', cause)
    return false
  }
}

async function readPlayers(file: Buffer): Promise<Row[]> {
  // Only the file itself was sent, so the database opens without its log.
  file.fill(JOURNAL_MODE.withoutLog, JOURNAL_MODE.offset, JOURNAL_MODE.offset + JOURNAL_MODE.length)

  const { default: initSqlJs } = await import('sql.js/dist/sql-wasm-inline.js')
  const { Database } = await initSqlJs()

  function read() {
    const database = new Database(file)
    try {
      // A view can go on for ever, as can a virtual table or a computed column, and the game makes none.
      const kind = `SELECT 1 FROM pragma_table_list WHERE name LIKE 'Players' AND type <> 'table'
        UNION SELECT 1 FROM pragma_table_xinfo('Players') WHERE hidden`
      if (database.exec(kind).length) throw new Error('"Players" is no plain table')
      const players = database.prepare('SELECT * FROM Players')
      const rows: Row[] = []
      let leftBytes = file.length
      while (players.step()) {
        const row = players.getAsObject()
        leftBytes -= leastBytes(row)
        if (leftBytes < 0) throw new Error('Its rows share what they hold') // and could fill the memory with it
        rows.push(row)
      }
      return rows
    } finally {
      database.close()
    }
  }
  return runInNewContext('read()', { read }, { timeout: READ_TIMEOUT_MS })
}

/** What a row takes in the file at least: a byte for each value, and all of its texts and blobs. */
const leastBytes = (row: Row) =>
  Object.values(row).reduce<number>(
    (sum, value) => sum + 1 + (typeof value === 'number' ? 0 : (value?.length ?? 0)),
    0,
  )

function logCharacter(data: unknown) {
  const line = '*'.repeat(40)
  if (!(data instanceof Uint8Array)) return
  console.log(`${line}\n${Buffer.from(data).toString('hex')}\n${line}`)
  try {
    console.log(parseCharacter(data), 'FUN #1 - success')
  } catch (cause) {
    console.log(cause, 'FUN #1 - error')
  }
}

/** Bytes cross to the page as a list of their values. */
function toPlainRow(row: Row): PlayersDatabase['rows'][number] {
  return Object.fromEntries(
    Object.entries(row).map(([column, value]) => [
      column,
      value instanceof Uint8Array ? Array.from(value) : value,
    ]),
  )
}
