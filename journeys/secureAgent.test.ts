import { connect, type AddressInfo } from 'node:net'
import { createServer } from 'node:tls'
import { describe } from 'vitest'
import { readCertificate } from '../simulator/certificates/readCertificate'
import { AGENT } from './harness/startState'
import { expect, test as base } from './harness/test'

/** The agent behind a certificate of the agents' own authority, as most hosts have it. */
const test = base
  .extend('front', async ({ agent }, { onCleanup }) => {
    const front = createServer(readCertificate('agent'), socket => {
      const inner = connect(agent.port, '127.0.0.1')
      const breakOff = () => [socket, inner].forEach(end => end.destroy())
      for (const end of [socket, inner]) end.on('error', breakOff)
      socket.pipe(inner).pipe(socket)
    })
    await new Promise<void>(done => front.listen(0, '127.0.0.1', done))
    onCleanup(() => void front.close())
    return front
  })
  .extend('stored', ({ agent, front }) => {
    const url = `wss://127.0.0.1:${(front.address() as AddressInfo).port}/ws`
    return { agents: [{ name: AGENT, url, ...agent.credentials, autoConnect: true }] }
  })

test('an agent that is known to encrypt is never asked in the clear', async ({ app, agent, front }) => {
  await app.rowWith(AGENT).sees('Connected')
  await app.open(`/agents/${AGENT}/update`)
  await app.sees(`Update Agent "${AGENT}"`)
  await app.fill('Port', String(agent.port)) // answers, but plainly
  await app.press('Complete')
  await app.sees('A secure connection to the agent could not be established.')
  expect(front.listening).toBe(true)
})

describe.each(['desktop', 'browser'] as const)('on the %s', mode => {
  test.override('mode', mode)

  test('an agent with a certificate of its own authority signs in, and again after a lost connection', async ({
    app,
    agent,
  }) => {
    await app.openAgent()
    await app.sees('Used:')
    agent.hangUp()
    await agent.received('whoami', 2)
    await app.open('/')
    await app.rowWith(AGENT).sees('Connected')
    expect(agent.sessions.size).toBe(1)
  })

  test('a renewed certificate counts once the operator has compared both keys', async ({
    app,
    agent,
    front,
  }) => {
    app.expectError(/^WebSocket connection|loopback/) // from the browser, which finds no way to the agent
    await app.openAgent()
    await app.open('/')
    await app.rowWith(AGENT).sees('Connected')
    front.setSecureContext(readCertificate('renewed'))
    agent.hangUp()
    const card = app.rowWith(AGENT)
    await card.sees('The agent presents a different key than before.')
    await card.press('Compare keys')
    const dialog = app.within("The agent's key has changed")
    await expect.poll(() => dialog.root.getByText(/^SHA256:/).count()).toBe(2)
    await dialog.press('Trust the new key')
    await card.sees('Connected')
  })

  test('an agent with a renewed certificate can be added once both keys were compared', async ({
    app,
    agent,
    front,
  }) => {
    app.expectError(/^WebSocket connection|loopback/)
    await app.openAgent()
    front.setSecureContext(readCertificate('renewed'))
    await app.open('/agents/register')
    await app.fill('Label', 'second')
    await app.fill('Host', mode === 'desktop' ? '127.0.0.1' : 'agent.localhost')
    await app.fill('Port', String((front.address() as AddressInfo).port))
    await app.fill('Username', agent.credentials.username)
    await app.fill('Password', agent.credentials.password)
    await app.press('Complete')
    await app.press('Compare keys')
    await app.press('Trust the new key')
    await app.rowWith('second').sees('Connected')
    await app.within('Velmora Manager').sees(mode === 'desktop' ? AGENT : 'second')
  })

  describe('when no secure connection comes about', () => {
    test.override('stored', ({ agent, front }) => ({
      agents: [
        { name: 'refused', url: `wss://127.0.0.1:${(front.address() as AddressInfo).port}/ws` },
        { name: 'unencrypted', url: agent.url.replace('ws:', 'wss:') },
        { name: 'away', url: 'wss://127.0.0.1:9/ws' },
      ].map(entry => ({ ...entry, username: 'root', password: 'x', autoConnect: true })),
    }))

    test('the agent list says so', async ({ app, front }) => {
      front.setSecureContext(readCertificate('stranger'))
      for (const name of ['refused', 'unencrypted'])
        await app.rowWith(name).sees('A secure connection to the agent could not be established.')
      await app.rowWith('away').sees('The agent is not reachable over the network.')
    })
  })
})
