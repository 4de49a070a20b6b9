import { readFile } from 'node:fs/promises'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { expect, vi } from 'vitest'
import type { Manager } from '../src/main/start'
import { test as base } from './harness/host'

const readCertificate = (name: string) => readFile(`simulator/certificates/${name}.pem`, 'utf8')

/** An address whose certificate can be exchanged, asked from the page as agents are. */
const test = base.extend('agent', async ({}, { onCleanup }) => {
  const server = createServer((_request, response) => response.end('an agent'))
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  onCleanup(() => void server.close())
  const address = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url: `wss://${address}/ws`,
    async show(certificate: string) {
      const pem = await readCertificate(certificate)
      server.setSecureContext({ cert: pem, key: pem })
      server.closeAllConnections()
    },
    isReachedFrom: (manager: Manager) =>
      manager.mainWindow()!.evaluate(`return fetch('https://${address}/').then(() => true, () => false)`),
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
  await saveAgents(manager, [agent.url])

  const warn = vi.spyOn(console, 'warn')
  await agent.show('renewed')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  expect(warn).toHaveBeenCalledWith(
    expect.stringContaining('remove the agent from the list and add it again'),
  )
  await agent.show('agent')
  expect(await agent.isReachedFrom(manager)).toBe(true)

  await manager.stop()
  manager = await start()
  await agent.show('renewed')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  await saveAgents(manager, [])
  expect(await agent.isReachedFrom(manager)).toBe(true)
})

test('a certificate from somebody else is refused', async ({ start, agent }) => {
  const manager = await start()
  await agent.show('stranger')
  expect(await agent.isReachedFrom(manager)).toBe(false)
})

test('with the authority at hand, its name alone counts no more', async ({ start, agent }) => {
  const certificates = [await readCertificate('authority')]
  const manager = await start({ agentAuthority: { organisation: 'Torvex Velmora', certificates } })
  await agent.show('forged')
  expect(await agent.isReachedFrom(manager)).toBe(false)
  for (const certificate of ['agent', 'renewed']) {
    await agent.show(certificate)
    expect(await agent.isReachedFrom(manager)).toBe(true)
  }
})

test('an outside service never passes for an agent', async ({ start, agent }) => {
  const service = agent.url.replace('wss:', 'https:')
  const addresses = {
    originOf: () => service,
    countryEcho: service,
    ipData: service,
    account: { enabled: false, authorizeBase: service, apiBase: service, clientId: '' },
  }
  await agent.show('agent')
  expect(await agent.isReachedFrom(await start({ addresses }))).toBe(false)
})
