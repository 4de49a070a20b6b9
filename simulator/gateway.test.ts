/*
 * Runs a real gateway in front of a simulated agent and checks both relays, the one for requests
 * and the one for sockets. Each test gets a fresh pair, which is stopped afterwards.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { type SimulatedAgent, startAgent } from './agent/agent'
import { type Gateway, startGateway } from './gateway'

let agent: SimulatedAgent
let gateway: Gateway
beforeEach(async () => {
  agent = await startAgent()
  // The tests call only /http and /ws, so nothing is read from this folder.
  gateway = await startGateway('build/page')
})
afterEach(() => Promise.all([agent.stop(), gateway.stop()]))

it('passes the status document and the credential probe on', async () => {
  const address = (path: string) =>
    `${gateway.url}/http?host=agent.localhost&port=${agent.port}&tls=0&path=${encodeURIComponent(path)}`
  expect(await (await fetch(address('/'))).json()).toMatchObject({ agent: { version: agent.host.version } })
  const { username, password } = agent.credentials
  const Authorization = `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
  // The relay has to pass the Authorization header on for this probe.
  expect((await fetch(address('/ws'), { headers: { Authorization } })).status).toBe(400)

  await agent.goAway()
  // The gateway's own answer when it can't reach the agent.
  expect((await fetch(address('/'))).status).toBe(502)
  await agent.comeBack()
})

it('lets the own page sign in, and no other site', async () => {
  const { username, password } = agent.credentials
  const open = (origin: string) => {
    const address = `${gateway.url.replace('http', 'ws')}/ws?host=127.0.0.1&port=${agent.port}&tls=0`
    const socket = new WebSocket(address, ['SMP1.0', username, password], { origin })
    return new Promise<string>((done, fail) => {
      socket.once('message', data => done(String(data))).once('error', fail)
      socket.once('open', () => socket.send('{"action":"whoami","idempotence":"1"}'))
    })
  }
  expect(await open(gateway.url)).toContain('"username":"root"')
  // The gateway refuses before it contacts the agent, and ws reports the status in its error
  // message.
  await expect(open('http://evil.example')).rejects.toThrow('403')
})
