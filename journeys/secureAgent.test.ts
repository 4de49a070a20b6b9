import { readFile } from 'node:fs/promises'
import { connect, type AddressInfo } from 'node:net'
import { createServer } from 'node:tls'
import { AGENT } from './harness/startState'
import { expect, test as base } from './harness/test'

/** The agent behind a certificate of the agents' own authority, as most hosts have it. */
const test = base.extend('stored', async ({ agent }, { onCleanup }) => {
  const pem = await readFile('simulator/certificates/agent.pem', 'utf8')
  const front = createServer({ cert: pem, key: pem }, socket => {
    const inner = connect(agent.port, '127.0.0.1')
    for (const end of [socket, inner]) end.on('error', () => {})
    socket.pipe(inner).pipe(socket)
  })
  await new Promise<void>(done => front.listen(0, '127.0.0.1', done))
  onCleanup(() => void front.close())
  const url = `wss://127.0.0.1:${(front.address() as AddressInfo).port}/ws`
  return { agents: [{ name: AGENT, url, ...agent.credentials, autoConnect: true }] }
})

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
