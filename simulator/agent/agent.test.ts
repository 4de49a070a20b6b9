import { afterEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { type AgentOptions, type SimulatedAgent, startAgent } from './agent'
import { signIn } from './bareClient'

let agent: SimulatedAgent
afterEach(() => agent.stop())

async function startAndSignIn(options?: AgentOptions) {
  agent = await startAgent(options)
  return signIn(agent)
}

it('signs in by subprotocols and repeats action and id in every answer', async () => {
  const { ask, protocol } = await startAndSignIn({ user: { permissions: ['server.list'] } })
  expect(protocol).toBe('SMP1.0')
  expect(await ask('whoami')).toEqual({
    action: 'whoami',
    idempotence: 'request-1',
    status: 'ok',
    parameters: { username: 'root', permissions: ['server.list'], server_permissions: {} },
  })
  expect(await ask('server_start', { server: 'x' })).toMatchObject({ error: 'permission-denied' })
  expect(await ask('no_such_action')).toMatchObject({ status: 'error', error: 'unknown-action' })
  expect(agent.requests.map(request => request.action)).toEqual(['whoami', 'server_start', 'no_such_action'])
})

it('stops although it is frozen and a live stream is open', async () => {
  const { ask } = await startAndSignIn()
  agent.addServer({ id: 'a', state: 'server.running' })
  const { parameters } = await ask('server_stream', { server: 'a' })
  const { token } = parameters as { token: string }
  const stream = new WebSocket(agent.url.replace('/ws', '/stream'), ['SMP1.0', token])
  await new Promise(done => stream.once('open', done))
  agent.freeze()
  void fetch(agent.url.replace('ws:', 'http:')).catch(() => {}) // nobody answers it
  await agent.stop()
  agent = await startAgent() // what is stopped after the test
})

it('turns a wrong password away, on the socket and in the credential probe', async () => {
  agent = await startAgent()
  await expect(signIn(agent, 'wrong')).rejects.toThrow('401')
  const probe = async (password: string) => {
    const code = Buffer.from(`root:${password}`).toString('base64')
    const address = `http://127.0.0.1:${agent.port}/ws`
    return (await fetch(address, { headers: { Authorization: `Basic ${code}` } })).status
  }
  expect(await probe('wrong')).toBe(401)
  expect(await probe(agent.credentials.password)).toBe(400)
  agent.blocksSignIn = true
  expect(await probe(agent.credentials.password)).toBe(429)
})

it('answers a stop once the server is down, and tells subscribers each step', async () => {
  const { ask, messages } = await startAndSignIn()
  const server = agent.addServer({ id: 'dayz', state: 'server.running' })
  await ask('subscribe', { topic: 'dayz' })
  expect(await ask('server_stop', { server: 'dayz' })).toMatchObject({ status: 'ok' })
  expect(server.state).toBe('server.stopped')

  const states = messages
    .map(message => message.parameters as { event?: string; data?: { state?: string } })
    .filter(event => event?.event === 'server.metrics')
    .map(event => event.data?.state)
  expect([...new Set(states)]).toEqual(['server.running', 'server.stopping', 'server.stopped'])
})

it('calls a shutdown off, and ends one by a kill', async () => {
  const { ask } = await startAndSignIn()
  const notifications = { shutdown: { timer: 600 } }
  const server = agent.addServer({ state: 'server.running', record: { game: { notifications } } })
  const parameters = { server: server.id }

  const first = ask('server_stop', parameters)
  await agent.received('server_stop')
  expect(server.record.internal_state).toMatchObject({ busy: true, cancellable: true })
  await ask('server_stop_cancel', parameters)
  expect(await first).toMatchObject({ error: 'stop-cancelled' })
  expect(server.state).toBe('server.running')

  const second = ask('server_stop', parameters)
  await agent.received('server_stop', 2)
  server.kill()
  expect(await second).toMatchObject({ status: 'ok' })
  expect(server.record.internal_state).toMatchObject({ busy: false })
})

it('brings a restarted server back by itself', async () => {
  const { ask } = await startAndSignIn()
  const server = agent.addServer({ state: 'server.running' })
  const reply = await ask('server_restart', { server: server.id })
  expect(reply.parameters).toEqual({ restart_at: expect.any(Number) })
  await expect.poll(() => server.state).toBe('server.stopped')
  await expect.poll(() => server.state).toBe('server.running')
})

it('refuses, holds and delays when told to', async () => {
  const { ask } = await startAndSignIn()
  const server = agent.addServer()
  const parameters = { server: server.id }
  agent.refuse('server_start', 'server-locked', 'in use', { times: 1 })
  expect(await ask('server_start', parameters)).toMatchObject({ error: 'server-locked', details: 'in use' })

  const held = agent.hold('server_start')
  const answer = ask('server_start', parameters)
  await agent.received('server_start', 2)
  expect(server.state).toBe('server.stopped')
  held.release()
  expect(await answer).toMatchObject({ status: 'ok' })
})

it('moves a file through its HTTP side, each token once', async () => {
  const { ask } = await startAndSignIn({ os: 'windows' })
  const server = agent.addServer({ files: { 'profiles/notes.txt': 'hello' } })
  const { username, password } = agent.credentials
  const headers = { Authorization: `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}` }
  const tokenFor = async (action: string, filepath: string) =>
    ((await ask(action, { server: server.id, filepath })).parameters as { token: string }).token
  const post = (path: string, body: BodyInit) =>
    fetch(`http://127.0.0.1:${agent.port}${path}`, { method: 'POST', headers, body })

  const download = JSON.stringify({ token: await tokenFor('file_download', 'profiles\\notes.txt') })
  expect(await (await post('/download', download)).text()).toBe('hello')
  expect((await post('/download', download)).status).toBe(403)

  const form = new FormData()
  form.append('json', JSON.stringify({ token: await tokenFor('file_upload', 'profiles\\new.txt') }))
  form.append('file', new Blob(['fresh']), 'new.txt')
  expect((await post('/upload', form)).status).toBe(200)
  expect(server.files.text('profiles/new.txt')).toBe('fresh')
})
