import { randomBytes, randomInt } from 'node:crypto'
import initSqlJs from 'sql.js/dist/sql-wasm-inline.js'
import { expect, it } from 'vitest'
import { scanPlayers } from './scanPlayers'

const bytesOf = (text: string) => Uint8Array.from(text, sign => sign.charCodeAt(0))
const uid = (sign: string) => `${sign.repeat(43)}=`

it('finds each player of a database with the bytes of the character', async () => {
  const { Database } = await initSqlJs()
  const database = new Database()
  database.run('CREATE TABLE Players (Id INTEGER PRIMARY KEY, Alive INTEGER, UID TEXT, Data BLOB)')
  const characters = new Map(
    Array.from({ length: 300 }, () => [randomBytes(32).toString('base64'), randomBytes(randomInt(20, 900))]),
  )
  for (const [uid, data] of characters)
    database.run('INSERT INTO Players (Alive, UID, Data) VALUES (1, ?, ?)', [uid, data])

  const players = scanPlayers(database.export())
  expect(players.map(({ uid }) => uid).sort()).toEqual([...characters.keys()].sort())
  for (const { uid, data } of players)
    expect(Buffer.from(data).subarray(0, 20)).toEqual(characters.get(uid)!.subarray(0, 20))
})

it('takes a long run for two players, and nothing else for a database', () => {
  const header = bytesOf('SQLite format 3\0')
  const page = new Uint8Array(512)
  page.set(header)
  page.set([2, 0], 16)
  page[31] = 1
  page.set(bytesOf('x'.repeat(60)), 100)
  expect(scanPlayers(page).map(({ uid }) => uid)).toEqual(['x'.repeat(44), 'x'.repeat(46)])
  expect(() => scanPlayers(bytesOf('something else'))).toThrow('Not a valid SQLite3 database file')
})

it('searches the whole file where its pages say nothing', () => {
  const file = (text: string) => bytesOf(`SQLite format 3${'\0'.repeat(40)}${text}`)
  expect(scanPlayers(file(` ${uid('a')} `))).toEqual([])
  const [player, ...others] = scanPlayers(file(`PLAYERS ${uid('a')} \x02character\0\0`))
  expect(player).toMatchObject({ id: 1, uid: uid('a') })
  expect(others).toEqual([])
})
