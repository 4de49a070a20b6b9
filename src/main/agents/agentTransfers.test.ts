/*
 * Downloads from real HTTP and HTTPS servers on the loopback address and checks what ends up on
 * the disk. Each test gets a fresh temporary folder, and servers put their shutdown into a shared
 * list that is worked off afterwards. One helper takes a server's answer and returns the saved
 * bytes, so the table of failures only supplies answers and expected messages.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { createServer, request as prepareRequest, type RequestListener } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { type AddressInfo, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readCertificate } from '../../../simulator/certificates/readCertificate'
import { createAgentCertificates } from './agentCertificates'
import { createAgentTransfers } from './agentTransfers'

let folder: string
let endings: (() => void)[]
const report = vi.fn()
const transfers = createAgentTransfers({ request: async () => undefined, report })

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'velmora-transfers-'))
  endings = []
  report.mockClear()
})
afterEach(async () => {
  for (const end of endings) end()
  await rm(folder, { recursive: true })
})

async function download(answer: RequestListener) {
  const server = createServer(answer)
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  // Connections are cut first, because an answer that never ends, like the one that the operator
  // cancels, would keep the server from closing.
  endings.push(() => {
    server.closeAllConnections()
    server.close()
  })
  const statusURL = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const request = { id: 'one', statusURL, username: 'op', password: 'secret', token: 't' }
  await transfers.download(request, join(folder, 'file'))
  return readFile(join(folder, 'file'))
}

const FORM = { 'content-type': 'multipart/form-data; boundary=XYZ' }
const HEAD = '--XYZ\r\nContent-Disposition: form-data; name="file"\r\n\r\n'
/**
 * The values repeat every 251 bytes, which divides neither the pieces of 33,333 bytes nor any
 * power of two, so a lost or swapped piece shows.
 */
const content = Buffer.from(Array.from({ length: 300_000 }, (_, place) => place % 251))

it('writes what a wrapped reply holds, however it is cut into pieces', async () => {
  const body = Buffer.concat([Buffer.from(HEAD), content, Buffer.from('\r\n--XYZ--\r\n')])
  const saved = await download(async (request, response) => {
    expect(request.headers.authorization).toBe(`Basic ${btoa('op:secret')}`)
    response.writeHead(200, { ...FORM, 'content-length': body.length })
    // The head has 54 bytes and the end 11, which makes 300,065 in ten pieces. The last piece has
    // 68 bytes: 57 of the content and the closing boundary, which must not reach the file.
    for (let start = 0; start < body.length; start += 33_333) {
      response.write(body.subarray(start, start + 33_333))
      await new Promise(setImmediate)
    }
    response.end()
  })
  expect(saved.equals(content)).toBe(true)
  // Progress counts the wrapping too, so it ends at the content length. The last report comes with
  // the flush, whatever the interval between reports has held back.
  expect(report).toHaveBeenLastCalledWith({ id: 'one', bytes: body.length, total: body.length })
})

it('comes over the very connection on which the agent was judged', async () => {
  const server = createSecureServer(readCertificate('agent'), (_, response) => response.end('secret'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  endings.push(() => void server.close())
  const { port } = server.address() as AddressInfo
  const certificates = createAgentCertificates({
    path: join(folder, 'agent-keys.json'),
    authority: { organisation: 'Torvex Velmora' },
    isOutsideService: () => false,
  })

  const request = {
    id: 'one',
    statusURL: `https://127.0.0.1:${port}`,
    username: 'op',
    password: 'x',
    token: 't',
  }
  const path = join(folder, 'file')
  const secure = createAgentTransfers({ request: certificates.request, report })
  await secure.download(request, path)
  expect(await readFile(path, 'utf8')).toBe('secret')
  await expect(transfers.download(request, path)).rejects.toThrow(/certificate/) // nobody has judged that one
})

it('leaves no connection open that came about only after the transfer was cancelled', async () => {
  const connection = new Socket()
  const slow = createAgentTransfers({
    async request(_origin, options) {
      // The transfer is already registered under its id here, so this aborts its signal before the
      // request exists.
      slow.cancel('one')
      // The options carry the aborted signal, so the request fails before the download has
      // attached its own error listener. Without this empty one, the error event would be thrown.
      return prepareRequest({ ...options, createConnection: () => connection }).on('error', () => {})
    },
    report,
  })
  const request = { id: 'one', statusURL: 'https://127.0.0.1:1', username: 'op', password: 'x', token: 't' }
  await expect(slow.download(request, join(folder, 'file'))).rejects.toThrow('aborted')
  expect(connection.destroyed).toBe(true)
})

it.each<[string, RequestListener, string]>([
  ['a refusal', (_, response) => response.writeHead(403).end('x'), 'Download failed: HTTP 403'],
  [
    'a switch to another protocol',
    (_, response) => response.writeHead(101, { connection: 'upgrade', upgrade: 'x' }).end(),
    'the agent sent no file',
  ],
  [
    'a wrapping without end of its head',
    (_, response) => response.writeHead(200, FORM).end('x'),
    'content start',
  ],
  [
    'a refusal at the end of a file',
    (_, response) => {
      response.writeHead(200, FORM).write(HEAD)
      // Status 200 has already gone out, so the agent can only report the error as text after the
      // bytes of the file.
      response.end('half{"status":"error","details":"The disk is full"}')
    },
    'The disk is full',
  ],
  [
    'a connection that breaks',
    (_, response) => {
      // Promises 1,000,000 bytes but sends 300,000, so the lost connection can't pass for the end
      // of the file.
      response.writeHead(200, { 'content-length': 1_000_000 }).write(content)
      setTimeout(() => response.destroy(), 50)
    },
    'aborted',
  ],
  [
    'the operator',
    (_, response) => {
      response.write(content)
      setTimeout(() => transfers.cancel('one'), 50)
    },
    'aborted',
  ],
])('leaves nothing behind after %s', async (_, answer, message) => {
  await expect(download(answer)).rejects.toThrow(message)
  // The folder was empty before, so this also catches a half-written file under another name.
  expect(await readdir(folder)).toEqual([])
})
