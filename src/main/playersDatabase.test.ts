import initSqlJs from 'sql.js/dist/sql-wasm-inline.js'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readPlayersDatabase } from './playersDatabase'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

const uid = `${'a'.repeat(43)}=`

async function createDatabase(sql: string) {
  const { Database } = await initSqlJs()
  const database = new Database()
  database.run(sql)
  return Buffer.from(database.export())
}

it('reads every player, also from a database that kept a log', async () => {
  const file = await createDatabase(
    `CREATE TABLE Players (Id INTEGER, UID TEXT, Data BLOB); INSERT INTO Players VALUES (1, '${uid}', x'00ff')`,
  )
  file.fill(2, 18, 20)
  const rows = [{ Id: 1, UID: uid, Data: [0, 255] }]
  expect(await readPlayersDatabase(file.toString('base64'))).toEqual({ rows })
  expect(await readPlayersDatabase(file.toString('base64'), 'nobody')).toEqual({ rows })

  // A blob that can't be read is told in the log and spoils nothing.
  expect(await readPlayersDatabase(file.toString('base64'), uid)).toEqual({ rows })
  expect(console.log).toHaveBeenLastCalledWith(expect.any(Error), 'FUN #1 - error')
})

it('answers false for anything else', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const endless =
    'AS WITH RECURSIVE n(rowid, UID) AS (SELECT 1, 1 UNION ALL SELECT 1, 1 FROM n) SELECT * FROM n'
  const files = [
    Buffer.from('no database'),
    await createDatabase('CREATE TABLE Other (a)'),
    await createDatabase(`CREATE VIEW players ${endless}`),
    await createDatabase(
      `CREATE VIEW others ${endless}; CREATE VIRTUAL TABLE Players USING fts4(content="others", UID)`,
    ),
    await createDatabase('CREATE TABLE Players (UID, Data AS (zeroblob(9))); INSERT INTO Players VALUES (1)'),
    await createDatabase(
      `CREATE TABLE Players (UID); INSERT INTO Players VALUES (1), (2);
       ALTER TABLE Players ADD Data DEFAULT '${'a'.repeat(50_000)}'`,
    ),
  ]
  for (const file of files) expect(await readPlayersDatabase(file.toString('base64'))).toBe(false)
})
