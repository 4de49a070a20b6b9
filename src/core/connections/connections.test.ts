/*
 * Drives the connection code, mostly against simulated agents over real `ws` sockets, from the
 * first sign-in through loss, reconnecting and removal to browser mode and lists changed
 * elsewhere. `saved` plays the stored list: the stubbed desktop API hands out copies of it and
 * replaces it on writing, so tests seed it before `restoreConnections` and look at it afterwards.
 * Most tests get an agent from `start`, sign in with `connect`, make the agent misbehave and then
 * watch the record in the store. Records and sign-in delays live in modules and outlast a test, so
 * the teardown has to clear them.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { StoredConnection } from '@/bridge/channels'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { outsideAddresses } from '@/bridge/outsideAddresses'
import { holdWindow } from '../editing/leaveGuard'
import type { Failure } from '../protocol/envelope'
import { useSettingsStore } from '../stores/settings'
import { HOUR } from '../values/time'
import { type AgentOptions, type SimulatedAgent, startAgent } from '../../../simulator/agent/agent'
import { loseSocket, reconnect } from './agentSocket'
import { holdAgent } from './agentWork'
import { adoptPassword } from './newPassword'
import { connectAgent, openAgentConnection, waitUntilReady } from './openConnection'
import { checkAgentAvailability, probeAgentCredentials } from './probes'
import { dropConnection, getConnection, linkManagerStore, websocketStore } from './registry'
import { removeConnection } from './removal'
import { sendRequest, sendRequestNoWait } from './requests'
import { forgetRefusedSignIns, signInDelayMs } from './signInPatience'
import { followSavedList, restoreConnections } from './startAgents'
import { askCurrentHealth, countTraffic, findFrozenAgents, seekLostAgents } from './upkeep'
import { wsBus, type AgentData } from './wsBus'

// Base64 needs no key and can be undone, yet the stored text differs from the password, which the
// browser mode test relies on.
vi.mock('./passwordSeal', () => ({
  sealPassword: async (password: string) => btoa(password),
  openPassword: async (sealed: string) => atob(sealed),
}))

/**
 * The stored list as the connection code finds it. A test may assign another one at any time, as a
 * second manager would.
 */
let saved: StoredConnection[]
let agents: SimulatedAgent[]
/**
 * Steps that undo what a test has set up, such as bus listeners and fake timers. They run even
 * when an expectation fails halfway.
 */
let endings: (() => void)[]

beforeEach(() => {
  saved = []
  agents = []
  endings = []
  setActivePinia(createPinia())
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('exfunctions', { ipdata: async (ip: string) => ({ as: { org: `owner of ${ip}` } }) })
  vi.stubGlobal('desktopAPI', {
    connectionsPersist: {
      // Reading gives a copy, so code that alters an entry it has read can't change `saved`
      // without a write.
      read: async () => structuredClone(saved),
      write: async (list: StoredConnection[]) => void (saved = list),
    },
  })
  // Storage is empty and has no `setItem`; the browser mode test brings its own, kept in a `Map`.
  vi.stubGlobal('localStorage', { getItem: () => null })
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})

afterEach(async () => {
  // These come first because one of them gives back the real timers, before sockets are closed and
  // agents stopped.
  for (const end of endings) end()
  // The socket is taken out of the record in the loop head, so it can still be closed once the
  // label has been dropped.
  for (const [label, { websocket }] of websocketStore.connections) {
    dropConnection(label)
    forgetRefusedSignIns(label)
    websocket?.close()
  }
  // Which agent is current is kept outside the test, so a link made by one test would otherwise
  // reach into the next.
  linkManagerStore(undefined)
  await Promise.all(agents.map(agent => agent.stop()))
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

async function start(options?: AgentOptions) {
  const agent = await startAgent(options)
  // Noted before anything can go wrong with it, so the teardown stops the agent whatever becomes
  // of the test.
  agents.push(agent)
  return agent
}

/**
 * Resolves when the agent is signed in and ready, which `openAgentConnection` alone doesn't
 * promise. A label that is already in the store keeps its record, so a reference from an earlier
 * call shows the new connection too.
 */
async function connect(agent: SimulatedAgent, label = 'Alpha') {
  const { username, password } = agent.credentials
  await openAgentConnection(wsBus, label, agent.url, username, password)
  await waitUntilReady(label)
  return getConnection(label)!
}

/** What the bus carries from now on. */
function hear(event: 'data' | 'disconnected') {
  // The caller holds this very array while it goes on filling, so it can wait for its length to
  // grow or empty it in between.
  const heard: unknown[] = []
  const take = (payload: unknown) => void heard.push(payload)
  wsBus.on(event, take)
  // `off` needs the same function that `on` was given, hence the named `take`.
  endings.push(() => wsBus.off(event, take))
  return heard
}

it('connects, signs in and saves a new agent', async () => {
  const permissions = ['agent.system_info', 'agent.request_health']
  const agent = await start({ user: { permissions } })
  const record = await connect(agent)

  expect(record).toMatchObject({
    availability: 'connected',
    ip_addr: '127.0.0.1',
    port: agent.port,
    permissions,
    username: 'root',
    reachabilityReason: undefined,
  })
  expect(record.systemInfo?.agent?.version).toBeTruthy()
  expect(record.systemHealth?.system?.cpu).toBeTypeOf('number')
  expect(record.installationDetails?.connection?.addr).toBeTruthy()
  // The owner of the address comes from the stubbed `ipdata` and isn't part of being ready, so it
  // may arrive a little later than the rest.
  await vi.waitFor(() => expect(record.ip_data).toEqual({ as: { org: 'owner of 127.0.0.1' } }))
  expect(saved).toEqual([
    {
      name: 'Alpha',
      url: agent.url,
      username: 'root',
      password: agent.credentials.password,
      displayName: 'Alpha',
      hierarchy: 0,
      autoConnect: true,
    },
  ])
  // The whole list is compared, so a repeated or additional question at the sign-in fails here as
  // well as a changed order.
  expect(agent.requests.map(({ action }) => action)).toEqual([
    'whoami',
    'request_system_info',
    'proxy',
    'request_agent_health',
  ])
})

it('gets along with agents that are old or refuse to describe themselves', async () => {
  // At this version the agent isn't sent `proxy` at all. Its installation details stay undefined,
  // and `connect` must resolve without them.
  const old = await start({ version: '1.1.25' })
  expect((await connect(old, 'Old')).installationDetails).toBeUndefined()
  expect(old.requestsFor('proxy')).toEqual([])

  const shy = await start()
  // Both descriptions are refused, yet `connect` has to resolve: missing rights to read them don't
  // make the agent unusable.
  for (const action of ['request_system_info', 'request_agent_health'])
    shy.refuse(action, 'permission-denied')
  const record = await connect(shy, 'Shy')
  // Anybody may read its version, so what it can do is offered.
  expect(record.systemInfo).toEqual({ agent: { version: '1.1.60' } })
  expect(record.systemHealth).toBeUndefined()
})

// Three cases in turn: Alpha signs in before the setting is on, Other signs in with the setting
// but without the permission, and Alpha comes back with both.
it('asks for console output only when the user may have it and the settings want it', async () => {
  const agent = await start()
  await connect(agent)
  useSettingsStore().settings.advanced.enableStdout = true
  await connect(await start({ user: { permissions: ['server.start'] } }), 'Other')
  expect(
    agents.flatMap(({ requests }) => requests.filter(({ action }) => action === 'enable_stdout')),
  ).toEqual([])

  // An open connection doesn't take up the changed setting. Alpha has to lose its socket and sign
  // in again before it asks for the output.
  agent.hangUp()
  await vi.waitUntil(() => !getConnection('Alpha')!.isConnected)
  reconnect('Alpha')
  expect(await agent.received('enable_stdout')).toEqual({ enable: true })
})

it('closes the socket of a refused sign-in and waits before the next', async () => {
  const agent = await start()
  agent.refuse('whoami', 'unknown-user')
  const { username, password } = agent.credentials
  await openAgentConnection(wsBus, 'Alpha', agent.url, username, password)
  // Opening the connection resolves although the sign-in fails. The refusal arrives later and
  // shows on the record, so it has to be waited for.
  await vi.waitFor(() =>
    expect(getConnection('Alpha')).toMatchObject({
      availability: 'error',
      reachabilityReason: 'session_rejected',
    }),
  )
  expect(signInDelayMs('Alpha')).toBeGreaterThan(4_000)
  // From here on the agent would accept the sign-in, so it is the delay alone that keeps
  // `reconnect` from connecting.
  agent.stopTricks()
  reconnect('Alpha')
  expect(getConnection('Alpha')!.isConnecting).toBe(false)
  await connect(agent) // the operator needn't wait
  // A successful sign-in clears the delay that the refusal had built up.
  expect(signInDelayMs('Alpha')).toBe(0)
})

it('takes a refused upgrade for a refused sign-in, but not an agent that is away', async () => {
  const agent = await start()
  // The block refuses the upgrade, so no `whoami` gets through. It must still count as a refused
  // sign-in and start the delay.
  agent.blocksSignIn = true
  await openAgentConnection(wsBus, 'Blocked', agent.url, 'root', 'secret')
  await vi.waitUntil(() => signInDelayMs('Blocked') > 0)
  await vi.waitUntil(() => getConnection('Blocked')!.reachabilityReason === 'temporarily_blocked')

  agent.blocksSignIn = false
  const lost = await connect(agent, 'Lost')
  await agent.goAway()
  await vi.waitUntil(() => lost.reachabilityReason === 'network')
  await openAgentConnection(wsBus, 'Away', agent.url, 'root', 'secret')
  await vi.waitUntil(() => getConnection('Away')!.reachabilityReason === 'network')
  // An agent that is away has refused nobody. Without a delay it can be connected as soon as it is
  // back.
  expect(signInDelayMs('Away')).toBe(0)
})

// Each row holds what the agent does, the function that makes it do so, and the reason that must
// end up in both `signInFailure` and `reachabilityReason`.
it.each([
  ['refuses the user', (agent: SimulatedAgent) => agent.refuse('whoami', 'unknown-user'), 'session_rejected'],
  ['crashes', (agent: SimulatedAgent) => agent.answer('whoami', () => (agent.hangUp(), {})), 'hung_up'],
  [
    'talks nonsense and no more',
    (agent: SimulatedAgent) => {
      // Silence alone would give `unanswered`, as in the next row; the HTML sent after the
      // question is what turns the reason into `unreadable`.
      agent.ignore('whoami')
      void agent.received('whoami').then(() => agent.babble('<html>'))
    },
    'unreadable',
  ],
  ['says nothing', (agent: SimulatedAgent) => agent.ignore('whoami'), 'unanswered'],
  [
    'stops after the first answers',
    (agent: SimulatedAgent) => {
      // The first `whoami` is still answered. From the request for system info on, further ones
      // meet silence, and so does the health request, so the agent fails in the middle of the
      // sign-in.
      agent.ignore('request_agent_health')
      void agent.received('request_system_info').then(() => agent.ignore('whoami'))
    },
    'unanswered',
  ],
])("an agent that %s at the sign-in isn't connected, and why stands", async (_, prepare, reason) => {
  const agent = await start()
  prepare(agent)
  // Just these clocks are faked. `setImmediate` and the sockets stay real, so messages still
  // travel while the timeouts are skipped through.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const { username, password } = agent.credentials
  await openAgentConnection(wsBus, 'Alpha', agent.url, username, password)
  const record = getConnection('Alpha')!
  while (!record.signInFailure) {
    expect(record.availability).not.toBe('connected')
    // Time moves in small steps, with one real turn of the event loop after each. A single big
    // jump would let timeouts strike before answers that are on their way have been read.
    await vi.advanceTimersByTimeAsync(100)
    await new Promise(setImmediate)
  }
  // Runs the timers that are left, so one that would later overwrite the reason or connect after
  // all shows up in the checks below.
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  expect(record).toMatchObject({ signInFailure: reason, reachabilityReason: reason, availability: 'error' })
  await checkAgentAvailability('Alpha') // that it can be reached disproves nothing
  expect(record).toMatchObject({ reachabilityReason: reason, availability: 'error' })
})

it('keeps what a host tells late, while its agent is asked whether it is there', async () => {
  const agent = await start()
  // The answer is held back, not dropped: `release` lets it go later, when the test wants it to
  // arrive.
  const info = agent.hold('request_system_info')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const { username, password } = agent.credentials
  await openAgentConnection(wsBus, 'Alpha', agent.url, username, password)
  await agent.received('request_system_info')
  const whoami = agent.hold('whoami')
  // After these 30 s without the system info the agent is asked `whoami` once more, to see whether
  // it is there. That answer is held back too.
  await vi.advanceTimersByTimeAsync(30_000)
  vi.useRealTimers()
  await agent.received('whoami', 2)
  info.release()
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('timeout')) // its status hangs, too
  const record = getConnection('Alpha')!
  await vi.waitUntil(() => record.systemInfo)
  // The system info has to reach the record while this question is still open. Had it been thrown
  // away as too late, the wait above would not end.
  whoami.release()
  await waitUntilReady('Alpha')
  expect(record.systemInfo?.memory).toBe(agent.host.memoryBytes)

  // This answer has no `agent` part. It must add the host name without wiping the version that is
  // known from before.
  agent.answer('request_system_info', { system: { hostname: 'fra-game-01' } })
  await askAgent('Alpha', 'request_system_info')
  const { version } = agent.host
  expect(record.systemInfo).toMatchObject({ agent: { version }, system: { hostname: 'fra-game-01' } })
})

it('opens no more sockets to an agent that blocks it, until the block is over', async () => {
  const agent = await start()
  agent.blocksSignIn = true
  const { username, password } = agent.credentials
  await openAgentConnection(wsBus, 'Alpha', agent.url, username, password)
  const record = getConnection('Alpha')!
  await vi.waitUntil(() => record.signInFailure === 'temporarily_blocked')
  const sockets = vi.fn()
  // Sockets still work as usual but are counted when constructed, so an attempt that fails at once
  // is noticed too.
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(...args: ConstructorParameters<typeof WebSocket>) {
        super(...args)
        sockets()
      }
    },
  )
  // With the delay forgotten, nothing but the block itself can keep `reconnect` from opening a
  // socket.
  forgetRefusedSignIns('Alpha')
  await reconnect('Alpha')
  expect(sockets).not.toHaveBeenCalled()
  // The attempt has met the block again without a socket, and that alone starts a new delay.
  expect(signInDelayMs('Alpha')).toBeGreaterThan(4_000)

  agent.blocksSignIn = false
  // The delay from the blocked attempt is still running and would hold this `reconnect` back
  // although the block is over.
  forgetRefusedSignIns('Alpha')
  await reconnect('Alpha')
  await waitUntilReady('Alpha')
  expect(record).toMatchObject({ availability: 'connected', signInFailure: undefined })
})

it.each([
  [400, undefined],
  [401, 'session_rejected'],
  [429, 'temporarily_blocked'],
  [502, 'network'], // the gateway's word for an agent that is restarting
])('an answer %i to the credentials means %s', async (status, reason) => {
  vi.stubGlobal('fetch', async () => new Response('', { status }))
  // For 400 there is no reason, so the spread adds nothing and `ok: true` is compared alone. For
  // 401 the expected object is `ok: false` with `session_rejected`.
  expect(await probeAgentCredentials('http://10.0.0.7:8090', 'root', 'secret')).toMatchObject({
    ok: !reason,
    ...(reason && { reason }),
  })
})

it('gives up a frozen agent, and what it was asked ends at once', async () => {
  const agent = await start()
  agent.addServer({ id: 'dayz' })
  const record = await connect(agent)
  const lost = hear('disconnected')
  agent.freeze()
  // Its own limit is ten minutes, far beyond this test, so `asked` can end as `expired` only
  // because the connection is given up.
  const asked = askAgent('Alpha', 'server', { server: 'dayz' }, 600_000)

  findFrozenAgents()
  expect(agent.requestsFor('whoami')).toHaveLength(1) // it has spoken just now
  // No silence is shorter than -1, so even an agent that spoke a moment ago is asked, and it has
  // 50 ms to answer.
  findFrozenAgents(-1, 50)
  await vi.waitUntil(() => lost.length > 0)
  expect(lost).toEqual(['Alpha'])
  expect(record).toMatchObject({
    reachabilityReason: 'timeout',
    systemHealth: undefined,
    isConnected: false,
  })
  expect(await asked).toMatchObject({ error: 'expired' })
})

it('finds out soon after a sleep that a connection has not outlasted it', async () => {
  const agent = await start()
  await connect(agent)
  const lost = hear('disconnected')
  agent.freeze()
  void askAgent('Alpha', 'servers', undefined, 20) // was under way when the machine went to sleep
  // Bound before the spy is set. A call of `performance.now` inside the mock would reach the mock
  // itself and never end.
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + HOUR)
  // The limit of silence keeps its default here; the hour added to the clock is what exceeds it.
  findFrozenAgents(undefined, 50)
  await vi.waitUntil(() => lost.length > 0)
})

it('says the same of a host that is off, however often it is tried', async () => {
  const agent = await start()
  agent.freeze()
  const noAnswer = Object.assign(new Error('aborted'), { name: 'TimeoutError' })
  vi.stubGlobal('fetch', () => Promise.reject(noAnswer))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Left to the teardown, so that the real timers return even if an expectation below fails.
  endings.push(() => vi.useRealTimers())
  await openAgentConnection(wsBus, 'Alpha', agent.url, 'root', 'secret')
  const record = getConnection('Alpha')!
  const reasons = new Set<string | undefined>()
  // Two tries, with the reason noted after the 15 s and again when the check is done. A reason
  // that differed for a moment at either point would put a second entry into the set.
  for (const _ of [1, 2]) {
    await vi.waitUntil(() => record.websocket)
    await vi.advanceTimersByTimeAsync(15_000)
    reasons.add(record.reachabilityReason)
    await vi.waitUntil(() => record.availability === 'unavailable')
    reasons.add(record.reachabilityReason)
    void reconnect('Alpha')
  }
  expect([...reasons]).toEqual(['timeout'])
  expect(record.signInFailure).toBeUndefined()
})

it('keeps a password that the agent has confirmed, unless the agent refuses that very one', async () => {
  const agent = await start()
  const record = await connect(agent)
  const former = agent.credentials.password
  expect(await adoptPassword(record, 'wrong')).toBe(false)
  expect(saved[0]!.password).toBe(former)
  // The wrong password has been turned down, so Alpha must be ready again with the former one
  // before the next try.
  await waitUntilReady('Alpha')

  agent.users.first.password = 'fresh'
  // Sign-ins are blocked, so the agent can't be asked about `fresh` now. It is saved all the same,
  // since a block says nothing against the password itself.
  agent.blocksSignIn = true
  expect(await adoptPassword(record, 'fresh')).toBe(true)
  expect(saved[0]!.password).toBe('fresh')
  agent.blocksSignIn = false
  await connectAgent('Alpha')
  await waitUntilReady('Alpha')
})

it('signs in with what another manager has saved meanwhile', async () => {
  const agent = await start()
  const entry = { name: 'Alpha', displayName: 'Alpha', url: agent.url, hierarchy: 0, autoConnect: true }
  saved = [{ ...entry, username: 'root', password: 'old' }]
  await restoreConnections()
  // No notice of this change is given, as the stubbed API has no `onChanged`. `connectAgent` has
  // to look into the saved list itself to find the password.
  saved = [{ ...entry, ...agent.credentials }]
  await checkAgentAvailability('Alpha')
  await connectAgent('Alpha')
  await waitUntilReady('Alpha')
  // The outdated password in memory must not be written back over the newer one.
  expect(saved[0]!.password).toBe(agent.credentials.password)
})

it('answers every request, whatever becomes of it', async () => {
  const agent = await start()
  agent.addServer({ id: 'dayz' })
  const record = await connect(agent)
  const data = hear('data') as AgentData[]

  expect(await askAgent('Alpha', 'server', { server: 'dayz' })).toMatchObject({ server: { id: 'dayz' } })
  // An answer goes both to whoever asked and onto the bus, where other listeners find it under the
  // agent's label.
  expect(data.at(-1)).toMatchObject({ agent: 'Alpha', data: { action: 'server' } })
  expect(await askAgent('Alpha', 'server', { server: 'x' })).toMatchObject({
    status: 'error',
    error: 'unknown-server',
  })

  agent.answer('server_kill', { status: undefined }) // neither a yes nor a no
  const open = await askAgent('Alpha', 'server_kill', { server: 'dayz' })
  // Without a status or a message nobody knows whether the server was killed, so this must not
  // pass for a refusal, after which one could simply try again.
  expect(open).toMatchObject({ mayBeDone: true })
  expect(isRefused(open as Failure)).toBe(false)
  // The same missing status, but now with a message, counts as an error, and its text becomes the
  // details.
  agent.answer('server_kill', { status: undefined, message: 'It hangs' })
  const refused = await askAgent('Alpha', 'server_kill', { server: 'dayz' })
  expect(refused).toMatchObject({ status: 'error', details: 'It hangs' })
  expect(refused).not.toHaveProperty('mayBeDone')

  // The asker gives up after 20 ms and the answer takes 60. It must still reach the bus, but its
  // time isn't counted among the latencies.
  agent.delay('servers', 60)
  const answered = record.latencies.length
  expect(await askAgent('Alpha', 'servers', undefined, 20)).toMatchObject({ error: 'expired', details: '' })
  await vi.waitFor(() => expect(data.at(-1)?.data.action).toBe('servers'))
  expect(record.latencies).toHaveLength(answered)

  // Without a connection the three ways to ask fail differently: `askAgent` resolves with an error
  // answer, `sendRequest` rejects, and `sendRequestNoWait` returns the error.
  expect(await askAgent('Nobody', 'servers')).toMatchObject({ status: 'error', error: 'unsent' })
  await expect(sendRequest('Nobody', { action: 'servers' })).rejects.toThrow(
    '[Nobody] WebSocket is not connected (exists=false, connected=false)',
  )
  expect(sendRequestNoWait('Nobody', { action: 'servers' })?.message).toBe(
    '[Nobody] WebSocket is not connected',
  )
})

it('reads integers beyond 2^53 exactly', async () => {
  const agent = await start()
  await connect(agent)
  // This is 9223372036854775809. As a plain number it would be rounded to 9223372036854775808, so
  // the answer has to be read as a `bigint`.
  const parameters = { mask: 2n ** 63n + 1n }
  agent.answer('proxy', { parameters })
  expect(await askAgent('Alpha', 'proxy', { action: 'any' })).toMatchObject({ parameters })
})

it('reports a lost connection and opens it again', async () => {
  const agent = await start()
  const record = await connect(agent)
  const lost = hear('disconnected')
  agent.hangUp()
  await vi.waitUntil(() => lost.length > 0)
  expect(lost).toEqual(['Alpha'])
  expect(record).toMatchObject({
    availability: 'unavailable',
    isConnecting: false,
    installationDetails: undefined,
  })

  // Asked twice in a row, as two parts of the page might do. The second must join the first
  // attempt, or the agent would end up with two sessions.
  wsBus.emit('reconnect', 'Alpha')
  wsBus.emit('reconnect', 'Alpha')
  await waitUntilReady('Alpha')
  expect(agent.sessions.size).toBe(1)
})

it('ends the socket before and ignores what it still says', async () => {
  const before = await start()
  const record = await connect(before)
  const now = await start()
  await connect(now)
  const lost = hear('disconnected')

  // Sent over the former socket after the record has gone over to `now`. Version 0 must not get
  // into the record.
  before.push({ action: 'system_info', agent: { version: '0' } })
  await vi.waitUntil(() => before.sessions.size === 0)
  expect(record).toMatchObject({ isConnected: true, availability: 'connected', port: now.port })
  expect(record.systemInfo!.agent!.version).not.toBe('0')
  // Alpha stays connected through the new socket, so the end of the former one isn't announced as
  // a loss.
  expect(lost).toEqual([])
})

it('forgets a new agent whose connection could not be made, and keeps a known one', async () => {
  const agent = await start()
  // The space in the password makes the opening fail before a sign-in. As Alpha was unknown until
  // then, neither a record nor a saved entry may stay behind.
  await expect(openAgentConnection(wsBus, 'Alpha', agent.url, 'root', 'two words')).rejects.toThrow(
    "can't be sent",
  )
  expect(getConnection('Alpha')).toBeUndefined()
  expect(saved).toEqual([])

  // The same password fails again, but this agent comes from the saved list, so its record shows
  // the error and its entry stays.
  saved = [{ name: 'Known', url: agent.url, username: 'root', password: 'two words' }]
  await restoreConnections()
  await checkAgentAvailability('Known')
  expect(await connectAgent('Known')).toBe(false)
  expect(getConnection('Known')).toMatchObject({ availability: 'error', reachabilityReason: 'network' })
  expect(saved).toHaveLength(1)
})

it('removes an agent from the page and from the saved list', async () => {
  const agent = await start()
  await connect(agent, 'Connected')
  // Idle becomes known through the saved list, Connected by signing in. Removal has to clear the
  // page and the list for both.
  saved.push({ name: 'Idle', url: agent.url, username: 'root', password: 'x' })
  await restoreConnections()

  await removeConnection('Idle')
  expect([...websocketStore.connections.keys()]).toEqual(['Connected'])
  expect(saved.map(({ name }) => name)).toEqual(['Connected'])

  const lost = hear('disconnected')
  expect(await removeConnection('Connected')).toBe(true)
  expect(saved).toEqual([])
  expect(getConnection('Connected')).toBeUndefined()
  await vi.waitUntil(() => agent.sessions.size === 0)
  // A connection that ends through removal isn't announced as lost, although its socket closes
  // just the same.
  expect(lost).toEqual([])
})

it('keeps an agent as it is that could not leave the saved list', async () => {
  const agent = await start()
  await connect(agent, 'Alpha')
  // The entry can't leave the list, so the agent would be back at the next start. Removal
  // therefore reports `false` and leaves the connection open.
  desktopAPI!.connectionsPersist.write = () => Promise.reject(new Error('disk full'))
  expect(await removeConnection('Alpha')).toBe(false)
  expect(getConnection('Alpha')).toMatchObject({ isConnected: true })
})

it.each([false, true])('brings no agent back that is removed while it connects (%s)', async preflight => {
  const agent = await start()
  saved = [{ name: 'Alpha', url: agent.url, ...agent.credentials }]
  await restoreConnections()
  await checkAgentAvailability('Alpha')
  // Removal starts first and the connecting runs in its pauses. With `preflight` the credentials
  // are checked beforehand, which adds another pause in which the agent can vanish. Neither may
  // put the record or the entry back.
  await Promise.all([removeConnection('Alpha'), connectAgent('Alpha', { preflight })])
  expect(saved).toEqual([])
  expect(websocketStore.connections.size).toBe(0)
})

it('asks for credentials first when told to', async () => {
  const agent = await start()
  const { username } = agent.credentials
  saved = [{ name: 'Alpha', url: agent.url, username, password: 'wrong' }]
  await restoreConnections()
  await checkAgentAvailability('Alpha')
  expect(await connectAgent('Alpha', { preflight: true })).toBe(false)
  const record = getConnection('Alpha')!
  expect(record).toMatchObject({ reachabilityReason: 'session_rejected', availability: 'error' })

  // The agent answers, but the refusal stays in view and nothing connects by itself.
  await seekLostAgents()
  expect(record).toMatchObject({ availability: 'error', reachabilityReason: 'session_rejected' })
  // An attempt to connect might begin only after the search has ended, so it gets a quarter of a
  // second to show itself.
  await new Promise(done => setTimeout(done, 250))
  expect(record.isConnecting).toBe(false)
})

it('connects agents that have come back, without waiting for those that are silent', async () => {
  const silent = await Promise.all(
    ['Beta', 'Gamma', 'Delta'].map(async name => ({ name, agent: await start() })),
  )
  for (const { agent } of silent) agent.freeze()
  const back = { name: 'Alpha', agent: await start() }
  // Alpha stands last, behind three silent agents. A search that took one after the other would
  // reach it only after about 15 s, far beyond the 4 s allowed below.
  saved = [...silent, back].map(({ name, agent }) => ({ name, url: agent.url, ...agent.credentials }))
  await restoreConnections()
  void seekLostAgents()
  await waitUntilReady('Alpha', 4_000) // each silent one takes 5 s
  expect(getConnection('Alpha')!.lastSeen).toBeGreaterThan(0)
})

// An answer counts as an agent only with a good status and a version that isn't empty. Readable
// but foreign content makes the address `unavailable`; a failed request or a bad status makes it
// an `error`, even if the body names a version.
it.each([
  ['an agent', () => new Response('{"agent":{"version":"1.1.60"}}'), 'available', undefined],
  ['no version', () => new Response('{"agent":{"version":""}}'), 'unavailable', 'not_agent'],
  ['another page', () => new Response('<html>'), 'unavailable', 'not_agent'],
  ['status 404', () => new Response('{"agent":{"version":"1"}}', { status: 404 }), 'error', 'network'],
  ['an abort', () => Promise.reject(new DOMException('', 'AbortError')), 'error', 'timeout'],
  ['a bad certificate', () => Promise.reject(new TypeError('self-signed certificate')), 'error', 'tls'],
  ['nothing', () => Promise.reject(new TypeError('Failed to fetch')), 'error', 'network'],
])('an address that answers with %s is judged', async (_, answer, availability, reason) => {
  saved = [{ name: 'Alpha', url: 'ws://10.0.0.1/ws', username: 'root', password: 'x' }]
  await restoreConnections()
  vi.stubGlobal('fetch', async () => answer())
  expect(await checkAgentAvailability('Alpha')).toBe(availability === 'available')
  expect(getConnection('Alpha')).toMatchObject({ availability, reachabilityReason: reason })
})

it('lets a connection that came about during a check stand', async () => {
  const agent = await start()
  const record = await connect(agent)
  record.availability = 'connected'
  // Replaced when `fetch` is called, which puts the moment of the answer into the hands of the
  // test.
  let answer = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise<Response>(resolve => (answer = resolve)))
  // The record merely looks idle now, so that the check begins; the socket underneath stays open.
  record.isConnecting = record.isConnected = false
  const check = checkAgentAvailability('Alpha')
  expect(record.availability).toBe('checking')
  Object.assign(record, { isConnecting: true, isConnected: true, availability: 'connected' })
  // By itself a status of 500 would set the record to `error`. It comes after the record has
  // turned to connected, so the outcome of the check must be dropped.
  answer(new Response('', { status: 500 }))
  expect(await check).toBe(false)
  expect(record).toMatchObject({ availability: 'connected', reachabilityReason: undefined })
})

it('measures traffic by the second and answers by the last fifty', async () => {
  const agent = await start()
  const record = await connect(agent)
  // Sixty answers overflow the fifty places, whatever the sign-in has already put there.
  for (let count = 0; count < 60; count++) await askAgent('Alpha', 'servers')
  expect(record.latencies).toHaveLength(50)

  // The first count has no earlier one to compare with, so it gives 0 despite the traffic so far.
  // The second gives what was added in between.
  countTraffic()
  expect(record.counters).toMatchObject({ ioIn: 0, ioOut: 0, io: 0 })
  expect(record.averageLatency).toBeGreaterThan(0)
  const sentBefore = record.dataSent
  await askAgent('Alpha', 'servers')
  countTraffic()
  expect(record.counters.ioOut).toBe(record.dataSent - sentBefore)
  expect(record.counters.io).toBe(record.counters.ioIn! + record.counters.ioOut!)
})

it('asks only the current agent for its health', async () => {
  const [current, other] = [await start(), await start()]
  await connect(current, 'Current')
  await connect(other, 'Other')
  linkManagerStore({ agent: 'Current' })
  await askCurrentHealth()
  // One request dates from the sign-in and one from the call above. Other has just the first,
  // although it is connected as well.
  expect(current.requestsFor('request_agent_health')).toHaveLength(2)
  expect(other.requestsFor('request_agent_health')).toHaveLength(1)
})

it('holds one connection at a time in browser mode', async () => {
  vi.stubGlobal('desktopAPI', undefined)
  const storage = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => void storage.set(key, value),
  })
  const agent = await start()
  // Both labels lead to this one agent through the gateway, so First and Second differ in their
  // records and not in whom they reach.
  outsideAddresses.gateway = `http://127.0.0.1:${agent.port}`
  const lost = hear('disconnected')

  const first = await connect(agent, 'First')
  await connect(agent, 'Second')
  // Second takes the place of First, which goes back to `available`. Giving way like this isn't a
  // loss, so the bus stays silent.
  await vi.waitFor(() => expect(first).toMatchObject({ availability: 'available', websocket: undefined }))
  expect(lost).toEqual([])

  // Work holds an agent, through a lost connection too.
  let finish = () => {}
  // The work lasts until `finish` is called. As long as it does, opening First must not end the
  // connection of Second, and Second may even reconnect.
  void holdAgent('Second', new Promise<void>(resolve => (finish = resolve)))
  await connect(agent, 'First')
  const second = getConnection('Second')!
  expect(second.isConnected).toBe(true)
  loseSocket(second, 'hung_up')
  // Forgets the loss that was just provoked, so that the wait near the end of the test is for a
  // new one.
  lost.length = 0
  void reconnect('Second')
  await waitUntilReady('Second')
  finish()
  // With the work done, the reason to keep Second is gone and it gives way to First, which may
  // take a moment.
  await vi.waitFor(() => expect(second.websocket).toBeUndefined(), 3_000)
  expect(first.isConnected).toBe(true)
  await connect(agent, 'Second')
  expect(storage.get('websocketConnections')).not.toContain(agent.credentials.password)

  let answer = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise<Response>(resolve => (answer = resolve)))
  const late = connectAgent('First', { preflight: true })
  await connect(agent, 'Second') // the operator has gone back before the first one answers
  // A 400 means that the credentials are good, so First could go on connecting. It must not,
  // because Second has been opened in the meantime.
  answer(new Response('', { status: 400 }))
  expect(await late).toBe(false)
  expect(getConnection('Second')!.isConnected).toBe(true)

  agent.hangUp()
  await vi.waitUntil(() => lost.length > 0)
  // No work holds Second any more and no current agent is named, so it isn't opened again. Once it
  // is the current one, the same call connects it.
  reconnect('Second')
  expect(getConnection('Second')!.isConnecting).toBe(false)
  linkManagerStore({ agent: 'Second' })
  reconnect('Second')
  await waitUntilReady('Second')
})

it('takes over what another window saves of an agent, but breaks off no work for it', async () => {
  const [old, moved] = [await start(), await start({ user: { name: 'marek' } })]
  const record = await connect(old)
  let tellChange = () => {}
  // Keeps the listener so that the test can call it. The notice carries no list, so whoever gets
  // it has to read the saved one again.
  Object.assign(desktopAPI!.connectionsPersist, {
    onNotice: () => {},
    onChanged: (take: () => void) => (tellChange = take),
  })
  const removed = vi.fn()
  followSavedList(undefined, removed)
  await restoreConnections()
  const changeList = (list: StoredConnection[]) => {
    saved = list
    tellChange()
  }

  let endWork = () => {}
  void holdAgent('Alpha', new Promise<void>(resolve => (endWork = resolve)))
  changeList([{ ...saved[0]!, displayName: 'Moved', url: moved.url, ...moved.credentials }])
  await vi.waitFor(() => expect(record.displayName).toBe('Moved'))
  // The new name shows at once, but the address waits: moving to it would cut the connection that
  // the work still needs.
  expect([old.sessions.size, record.connectionString]).toEqual([1, old.url])
  endWork()
  await vi.waitFor(() => expect(old.sessions.size).toBe(0))
  await waitUntilReady('Alpha')
  expect(record).toMatchObject({ connectionString: moved.url, port: moved.port, username: 'marek' })

  // The entry is renamed, which looks like Alpha leaving and Beta arriving. Beta appears at once,
  // while work held by `holdWindow` keeps Alpha signed in until it ends, just as `holdAgent` does.
  void holdWindow('Alpha', new Promise<void>(resolve => (endWork = resolve)))
  changeList([{ ...saved[0]!, name: 'Beta' }])
  await vi.waitFor(() => expect(getConnection('Beta')).toBeDefined())
  expect(getConnection('Alpha')?.isAuthenticated).toBe(true)
  endWork()
  await vi.waitFor(() => expect(removed).toHaveBeenCalledWith(record))
  expect(getConnection('Alpha')).toBeUndefined()

  // An entry without a password can't sign in, and the record says why. When the list later brings
  // the credentials, Gamma has to connect without being told to.
  changeList([{ ...saved[0]!, name: 'Gamma', password: '' }])
  await vi.waitFor(() => expect(getConnection('Gamma')?.signInFailure).toBe('password_missing'))
  changeList([{ ...saved[0]!, ...moved.credentials }])
  await vi.waitFor(() => expect(getConnection('Gamma')?.isAuthenticated).toBe(true), 5_000)
})
