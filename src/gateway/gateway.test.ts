import { once } from 'node:events'
import { rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, request } from 'node:http'
import { createServer as createTlsServer } from 'node:https'
import { type AddressInfo, connect, createServer as createTcpServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { type SimulatedAgent, startAgent } from '../../simulator/agent/agent'
import { readCertificate } from '../../simulator/certificates/readCertificate'
import { type Gateway, startGateway } from './gateway'

let agent: SimulatedAgent
let gateway: Gateway
const knownKeys = join(tmpdir(), `velmora-gateway-test-${process.pid}.json`)
beforeEach(async () => {
  agent = await startAgent()
  gateway = await startGateway({ pageDir: '.', knownKeys }) // a page that needs no build
})
afterEach(() => Promise.all([agent.stop(), gateway.stop(), rm(knownKeys, { force: true })]))

const address = (port: number, path: string) =>
  `${gateway.url}/http?host=agent.localhost&port=${port}&tls=0&path=${encodeURIComponent(path)}`

/** As the browser marks what the page's own code asks. */
const fromPage = { 'sec-fetch-site': 'same-origin', 'sec-fetch-dest': 'empty' }

it('passes the status document and the credential probe on', async () => {
  const ask = (path: string, headers = {}) =>
    fetch(address(agent.port, path), { headers: { ...fromPage, ...headers } })
  expect(await (await ask('/')).json()).toMatchObject({ agent: { version: agent.host.version } })
  const { username, password } = agent.credentials
  const Authorization = `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
  expect((await ask('/ws', { Authorization })).status).toBe(400)
  expect((await ask('/admin')).status).toBe(403)

  await agent.goAway()
  expect((await ask('/')).status).toBe(502)
  await agent.comeBack()
})

it('answers nobody but the page, and hands on nothing that a browser would run', async () => {
  const stranger = createServer((_request, response) =>
    response
      .writeHead(200, { 'content-type': 'text/html', 'set-cookie': 'a=b', location: '/x' })
      .end('<script>steal()</script>'),
  )
  await new Promise<void>(done => stranger.listen(0, '127.0.0.1', done))
  const url = address((stranger.address() as AddressInfo).port, '/')

  const led = { 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'document' }
  const typed = { 'sec-fetch-site': 'none', 'sec-fetch-dest': 'document' }
  const framed = { 'sec-fetch-site': 'same-origin', 'sec-fetch-dest': 'iframe' }
  const trust = `${gateway.url}/certificate?host=127.0.0.1&port=443&tls=1&key=mine`
  for (const headers of [{}, led, typed, framed]) {
    expect((await fetch(url, { headers })).status, JSON.stringify(headers)).toBe(403)
    expect((await fetch(trust, { headers, method: 'POST' })).status, JSON.stringify(headers)).toBe(403)
  }

  const { headers } = await fetch(url, { headers: fromPage })
  expect(headers.get('content-type')).toBe('application/octet-stream')
  expect(headers.get('content-security-policy')).toContain('sandbox')
  expect(headers.get('set-cookie') ?? headers.get('location')).toBeNull()
  stranger.close()
})

it('knows an agent by the key that its operator has accepted, which nobody else can change', async () => {
  const front = createTlsServer(readCertificate('agent'), (_request, response) => response.end('an agent'))
  await new Promise<void>(done => front.listen(0, '127.0.0.1', done))
  const { port } = front.address() as AddressInfo
  const ask = (endpoint: string, key?: string, method = 'GET') => {
    const query = new URLSearchParams({
      host: '127.0.0.1',
      port: String(port),
      tls: '1',
      ...(key && { key }),
    })
    return fetch(`${gateway.url}${endpoint}?${query}`, { headers: fromPage, method })
  }
  expect((await ask('/http')).status).toBe(200)

  front.setSecureContext(readCertificate('renewed'))
  expect((await ask('/http')).status).toBe(502)
  const { renewedKey } = await (await ask('/certificate')).json()
  const { known, shown } = renewedKey
  await ask('/certificate', shown, 'POST') // any program of this computer can claim to be the page
  expect((await ask('/http')).status).toBe(502)
  expect((await ask('/http', shown)).status).toBe(200)
  expect(await (await ask('/certificate', shown)).json()).toEqual({ isDistrusted: false, renewedKey: null })

  front.setSecureContext(readCertificate('agent'))
  expect((await ask('/http', shown)).status).toBe(502)
  expect(await (await ask('/certificate', shown)).json()).toEqual({
    isDistrusted: true,
    renewedKey: { known: shown, shown: known },
  })
  front.close()
})

it('lets no other page show its own', async () => {
  const { status, headers } = await fetch(gateway.url)
  expect([status, headers.get('content-security-policy')]).toEqual([200, "frame-ancestors 'none'"])
})

it('lets the own page sign in, and no other site', async () => {
  const { username, password } = agent.credentials
  const open = (origin?: string) => {
    const address = `${gateway.url.replace('http', 'ws')}/ws?host=127.0.0.1&port=${agent.port}&tls=0`
    const socket = new WebSocket(address, ['SMP1.0', username, password], { origin })
    return new Promise<string>((done, fail) => {
      socket.once('message', data => done(String(data))).once('error', fail)
      socket.once('open', () => socket.send('{"action":"whoami","idempotence":"1"}'))
    })
  }
  expect(await open(gateway.url)).toContain('"username":"root"')
  await expect(open('http://evil.example')).rejects.toThrow('403')
  await expect(open()).rejects.toThrow('403')
})

it('hands on no cookie with a socket, since it would go to all agents and to the gateway itself', async () => {
  const hostile = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  hostile.on('headers', headers => headers.push(`Set-Cookie: a=${'b'.repeat(4_000)}`, 'X-Odd: c'))
  hostile.on('connection', socket => socket.on('message', data => socket.send(`${data}!`)).send('at once'))
  await once(hostile, 'listening')
  const { port } = hostile.address() as AddressInfo
  const socket = new WebSocket(`${gateway.url.replace('http', 'ws')}/ws?host=127.0.0.1&port=${port}&tls=0`, {
    origin: gateway.url,
  })
  const heard: string[] = []
  socket.on('message', data => heard.push(String(data))).on('open', () => socket.send('hello'))
  const [{ headers }] = (await once(socket, 'upgrade')) as [IncomingMessage]
  expect(Object.keys(headers).sort()).toEqual(['connection', 'sec-websocket-accept', 'upgrade'])
  await expect.poll(() => heard).toEqual(['at once', 'hello!'])
  socket.close()
  hostile.close()
})

it('goes on, whatever is asked and answered', async () => {
  const say = (port: number, text: string) =>
    new Promise<string>(done => {
      const socket = connect(port, '127.0.0.1', () => socket.write(text))
      socket
        .once('data', data => done(String(data).split('\r\n')[0]!))
        .once('error', cause => done(String(cause)))
    })
  const { port, host } = new URL(gateway.url)
  const upgrade = 'Connection: Upgrade\r\nUpgrade: websocket\r\n'
  for (const headers of ['', upgrade])
    expect(await say(Number(port), `GET // HTTP/1.1\r\nHost: ${host}\r\n${headers}\r\n`)).toContain('400')
  const waiting = request(address(agent.port, '/'), {
    headers: { ...fromPage, expect: '100-continue' },
  }).end()
  const [answer] = (await once(waiting, 'response')) as [IncomingMessage]
  expect(answer.statusCode).toBe(200)
  answer.destroy()
  expect((await fetch(address(80.5, '/'), { headers: fromPage })).status).toBe(400)
  expect((await fetch(`${gateway.url}/%`)).status).toBe(404)
  const cookie = 'a='.padEnd(180 * 4_096, 'b')
  expect((await fetch(gateway.url, { headers: { cookie } })).status).toBe(200)

  for (const tls of [0, 1]) {
    const nowhere = `host=255.255.255.255&port=1&tls=${tls}` // refused at once, as without a network
    expect((await fetch(`${gateway.url}/http?${nowhere}`, { headers: fromPage })).status).toBe(502)
    const socket = new WebSocket(`${gateway.url.replace('http', 'ws')}/ws?${nowhere}`, {
      origin: gateway.url,
    })
    await expect(once(socket, 'open')).rejects.toThrow('socket hang up')
  }

  for (const status of ['099 Odd', '101 Switching', '101 Switching\r\nConnection: upgrade\r\nUpgrade: x']) {
    const odd = createTcpServer(socket => socket.once('data', () => socket.end(`HTTP/1.1 ${status}\r\n\r\n`)))
    await new Promise<void>(done => odd.listen(0, '127.0.0.1', done))
    const url = address((odd.address() as AddressInfo).port, '/')
    expect((await fetch(url, { headers: fromPage })).status, status).toBe(502)
    odd.close()
  }
})
