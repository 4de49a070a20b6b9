/*
 * Checks which certificates the manager accepts when its page reaches an agent over TLS. The
 * `agent` fixture is a local HTTPS server whose certificate can be swapped while it runs, and the
 * manager's main window fetches from it, so a refusal comes back as false. What the manager
 * remembers depends on the list of agents saved before, so the order of showing, saving and
 * restarting matters. Two tests look closer: one records what a bare TLS server gets to hear, the
 * other asks the address that the host hands to the page.
 */
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { createServer as createTlsServer } from 'node:tls'
import { expect, vi } from 'vitest'
import { readCertificate } from '../simulator/certificates/readCertificate'
import type { Manager } from '../src/main/start'
import { test as base } from './harness/host'

/** An address whose certificate can be exchanged, asked from the page as agents are. */
const test = base.extend('agent', async ({}, { onCleanup }) => {
  const server = createServer((_request, response) => response.end('an agent'))
  // Port 0 lets the system pick a free port, which server.address() tells once the server listens.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onCleanup(() => void server.close())
  const address = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url: `wss://${address}/ws`,
    async show(certificate: string) {
      // A new context counts for later handshakes only. Open connections are closed as well, or
      // one kept alive would go on answering under the former certificate.
      server.setSecureContext(readCertificate(certificate))
      server.closeAllConnections()
    },
    // Any answer counts as reached, whatever its status; false means that fetch itself was
    // rejected.
    isReachedFrom: (manager: Manager, path = '/') =>
      manager
        .mainWindow()!
        .evaluate(`return fetch('https://${address}${path}').then(() => true, () => false)`),
  }
})

test('an agent is known by its first key until it leaves the list', async ({ start, agent }) => {
  const saveAgents = (manager: Manager, urls: string[]) => {
    const agents = urls.map(url => ({ name: 'a', url, username: 'op', password: 'secret' }))
    return manager
      .mainWindow()!
      .evaluate(`return hostIpc.invoke('connections:write', ${JSON.stringify(agents)})`)
  }
  let manager = await start()
  await agent.show('agent')
  expect(await agent.isReachedFrom(manager)).toBe(true)
  // The agent is saved after it was reached with its first key, so the next certificate counts as
  // a change.
  await saveAgents(manager, [agent.url])

  const warn = vi.spyOn(console, 'warn')
  await agent.show('renewed')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('trust the new key in the list of agents'))
  await agent.show('agent')
  // The page asks by itself too. Where it was refused a moment ago, the way is looked for anew after a failure.
  await expect.poll(() => agent.isReachedFrom(manager)).toBe(true)

  await manager.stop()
  // The key has to outlast a restart: 'renewed' is still refused, and gets through only after the
  // empty list has been saved.
  manager = await start()
  await agent.show('renewed')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  await saveAgents(manager, [])
  await expect.poll(() => agent.isReachedFrom(manager)).toBe(true)
})

test('a certificate from somebody else is refused', async ({ start, agent }) => {
  const manager = await start()
  await agent.show('stranger')
  expect(await agent.isReachedFrom(manager)).toBe(false)
})

test('with the authority at hand, its name alone counts no more', async ({ start, agent }) => {
  const certificates = [readCertificate('authority').cert]
  // No agent is saved in this test, so 'agent' and 'renewed' are both accepted on the strength of
  // the authority alone, and 'forged' is not.
  const manager = await start({ agentAuthority: { organisation: 'Torvex Velmora', certificates } })
  await agent.show('forged')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  for (const certificate of ['agent', 'renewed']) {
    await agent.show(certificate)
    await expect.poll(() => agent.isReachedFrom(manager)).toBe(true)
  }
  // A company's own webhook receivers have its certificates too.
  expect(await agent.isReachedFrom(manager, '/hook')).toBe(true)
})

test('an outside service never passes for an agent', async ({ start, agent }) => {
  const service = agent.url.replace('wss:', 'https:')
  // Every service points to the agent's own address, so a certificate that passes elsewhere is
  // refused here for the role of the address.
  const addresses = {
    originOf: () => service,
    countryEcho: service,
    ipData: service,
    account: { enabled: false, authorizeBase: service, apiBase: service, clientId: '' },
  }
  await agent.show('agent')
  expect(await agent.isReachedFrom(await start({ addresses }))).toBe(false)
})

test('whoever shows the certificate of an agent once and then another hears nothing', async ({ start }) => {
  const manager = await start()
  /** Sends the sign-in to an address that changes its certificate after the first connection. */
  async function hearSignIn(laterCertificate: string, send: string) {
    let heard = ''
    const server = createTlsServer(readCertificate('agent'), socket => {
      // Without a listener, an 'error' event on the socket would be thrown and end the run.
      socket.on('error', () => {})
      socket.on('data', data => {
        heard += data
        socket.end()
      })
    })
    // This event comes with the raw connection, whose handshake already has its context, so the
    // swap counts from the next connection on.
    server.on('connection', () => server.setSecureContext(readCertificate(laterCertificate)))
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
    const address = `127.0.0.1:${(server.address() as AddressInfo).port}`
    // Only the first connection meets the first certificate; the further attempts give the sign-in
    // a chance to leave over a later one.
    for (let attempt = 1; attempt <= 3; attempt++)
      await manager.mainWindow()!.evaluate(`const address = '${address}'; ${send}`)
    server.close()
    return heard
  }
  const request = `await fetch('https://' + address, { headers: { authorization: 'op:secret' } }).catch(() => {})`
  const socket = `
    const socket = new WebSocket(await hostIpc.findSocket('wss://' + address + '/ws'), ['SMP1.0', 'op', 'secret'])
    await new Promise(done => (socket.onclose = done))`
  // The sign-in travels as a header or as WebSocket subprotocols. The run that keeps 'agent'
  // throughout proves that the server can hear the password; without it, silence under 'forged'
  // would prove little.
  for (const send of [request, socket]) {
    expect(await hearSignIn('agent', send)).toContain('secret')
    expect(await hearSignIn('forged', send)).toBe('')
  }
})

test('only the page reaches agents by way of the host', async ({ start, agent }) => {
  const manager = await start()
  await agent.show('agent')
  const way = await manager.mainWindow()!.evaluate(`return hostIpc.findSocket('${agent.url}')`)
  const ask = (address: string, origin: string) =>
    fetch(address, { headers: { origin } }).then(
      reply => reply.text(),
      () => 'refused',
    )
  const address = String(way).replace('ws:', 'http:')
  expect(await ask(address, 'http://velmora-manager.localhost')).toBe('an agent')
  expect(await ask(address, 'http://elsewhere.localhost')).toBe('refused')
  // The bare path /ws lacks what else the handed-out address had in its path, so the right origin
  // alone is not enough.
  expect(await ask(new URL('/ws', address).href, 'http://velmora-manager.localhost')).toBe('refused')
})
