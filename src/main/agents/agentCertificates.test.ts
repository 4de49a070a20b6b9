/*
 * Runs the agent certificates against real TLS servers on loopback addresses, with the known keys
 * in a temporary folder. One test follows the key file through first contact, tidying and damage;
 * the other records what the server hears, to prove that a password leaves after the key was
 * judged and not before. Both close the server and remove the folder even when an expectation
 * fails.
 */
import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { createServer as createTlsServer, type TLSSocket } from 'node:tls'
import { expect, it, vi } from 'vitest'
import { readCertificate } from '../../../simulator/certificates/readCertificate'
import { hostAddresses } from '../outside/addresses'
import { createAgentCertificates } from './agentCertificates'
import { recogniseOutsideServices } from '../outside/outsideServices'

/**
 * A computer without IPv6 has no `::1` to listen on, so the cases come from the interfaces that
 * exist.
 */
const loopbacks = Object.values(networkInterfaces())
  .flatMap(each => each ?? [])
  .filter(({ internal, address }) => internal && ['127.0.0.1', '::1'].includes(address))

it.each(loopbacks)(
  'knows the agent at $address by its key, also after its file was damaged',
  async ({ address, family }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const agent = createServer(readCertificate('agent'))
    await new Promise<void>(done => agent.listen(0, address, done))
    const folder = await mkdtemp(join(tmpdir(), 'velmora-keys-'))
    const path = join(folder, 'agent-keys.json')
    try {
      const { port } = agent.address() as AddressInfo
      const certificates = createAgentCertificates({
        path,
        authority: { organisation: 'Torvex Velmora' },
        isOutsideService: recogniseOutsideServices(hostAddresses(true)),
      })
      // A URL needs brackets around an IPv6 address, while `listen` above takes it bare.
      const host = family === 'IPv6' ? `[${address}]` : address
      const isAccepted = async () => {
        const request = await certificates.request(`https://${host}:${port}`)
        request?.destroy()
        return !!request
      }
      expect(await isAccepted()).toBe(true)
      const known = await readFile(path, 'utf8')
      // The scheme and the path don't matter here: `toAddress` reduces both URLs to the same host
      // and port, so the entry counts as used and the file isn't rewritten.
      await certificates.keepOnly([`wss://${host}:${port}/ws`])
      expect(await readFile(path, 'utf8')).toBe(known)

      // Ten characters break off inside the first address, which is no valid JSON. The next
      // request therefore finds no key to compare with and files the shown one as on first
      // contact.
      await writeFile(path, known.slice(0, 10))
      expect(await isAccepted()).toBe(true)
      expect(await readFile(path, 'utf8')).toBe(known)
      expect(await readdir(folder)).toHaveLength(2)
    } finally {
      agent.close()
      await rm(folder, { recursive: true })
    }
  },
)

it('sends nothing to an agent before its key is judged, and loses nothing that it says unasked', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const agent = createTlsServer(readCertificate('agent'))
  await new Promise<void>(done => agent.listen(0, '127.0.0.1', done))
  const folder = await mkdtemp(join(tmpdir(), 'velmora-keys-'))
  const certificates = createAgentCertificates({
    path: join(folder, 'agent-keys.json'),
    authority: { organisation: 'Torvex Velmora' },
    isOutsideService: () => false,
  })
  const url = `https://127.0.0.1:${(agent.address() as AddressInfo).port}`

  /** Asks with a password; answers what came of it, and what the agent has heard until the connection ended. */
  async function ask(greet: (socket: TLSSocket) => void) {
    let heard = ''
    // Listens before the request is made, or the connection could come and go unnoticed.
    const ended = once(agent, 'secureConnection').then(([socket]: TLSSocket[]) => {
      // Without an error listener a reset connection would end the test run, as an unhandled
      // `error` event throws.
      socket!.on('error', () => {}).on('data', data => (heard += data))
      greet(socket!)
      return new Promise(done => socket!.on('close', done))
    })
    const outcome = await certificates
      .request(url, { headers: { authorization: 'secret' } })
      .then(async request => {
        if (!request) return 'distrusted'
        // `once` also rejects on `error`, which is how a connection that breaks off becomes a
        // message below.
        const [answer] = (await once(request.end(), 'response')) as [IncomingMessage]
        answer.destroy()
        return answer.statusCode
      })
      .catch((cause: Error) => cause.message)
    // What was heard is complete only when the agent's side has closed.
    await ended
    return [outcome, heard.includes('secret')]
  }
  try {
    // This agent stays silent until data arrives, so its 200 shows that an accepted request really
    // goes out.
    expect(await ask(socket => socket.once('data', () => socket.end('HTTP/1.1 200 OK\r\n\r\n')))).toEqual([
      200,
      true,
    ])
    // Here the answer is sent before anything was asked. It has to wait in the paused socket until
    // the request has its listeners, or the 503 would be lost.
    expect((await ask(socket => socket.end('HTTP/1.1 503 Busy\r\n\r\n')))[0]).toBe(503)
    // Which message comes depends on when the end is noticed: `release` finds the socket closed,
    // or Node.js reports a hang-up later.
    expect((await ask(socket => socket.end()))[0]).toMatch(/closed|hang up/)
    const expecting = { headers: { expect: '100-continue' } } // which has Node.js send them at once
    await expect(certificates.request(url, expecting)).rejects.toThrow('judged')
    // The port stays, so the address still has its first key on file, and the new certificate
    // shows a different one.
    agent.setSecureContext(readCertificate('renewed'))
    expect(await ask(() => {})).toEqual(['distrusted', false])
  } finally {
    agent.close()
    await rm(folder, { recursive: true })
  }
})
