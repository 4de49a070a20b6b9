import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  dropConnection,
  getConnection,
  linkManagerStore,
  newConnection,
  storeConnection,
} from '../connections/registry'
import { notificationService } from '../notifications/notificationService'
import type { ServerRecord } from '../protocol/servers'
import { holdServer, noteServerRecords } from '../servers/liveServers'
import { loadTranslations } from '../texts/texts'
import { useActionsStore } from './actions'
import { openTestPage } from '../stores/testPage'

type Reply = Record<string, unknown>

/** The requests that wait for an answer, in the order sent. */
const asked = vi.hoisted(() => [] as { action: string; answer: (reply: Reply) => void }[])
vi.mock('../asking/askAgent', () => ({
  askAgent: (_agent: string, action: string) =>
    new Promise(answer => asked.push({ action, answer: answer as (reply: Reply) => void })),
}))

const ok = { status: 'ok' }
const refused = { status: 'error', error: 'server-busy', details: 'Backup running' }
const expired = { status: 'error', error: 'expired', details: '' }
const unsent = { status: 'error', error: 'unsent', details: 'Not connected' }
const server = { agent: 'a', serverId: 7, shutdownSeconds: 12.3 }

const toasts = () => notificationService.getNotifications().map(({ text }) => text)

/** Answers the oldest request of this kind and lets the store take it in. */
async function answer(action: string, reply: Reply) {
  expect(asked.map(request => request.action)).toContain(action)
  const [next] = asked.splice(
    asked.findIndex(request => request.action === action),
    1,
  )
  next!.answer(reply)
  await vi.advanceTimersByTimeAsync(0)
}

function connect(version: string) {
  storeConnection(newConnection({ name: 'a', systemInfo: { agent: { version } } }))
}

/** The connection breaks, which ends every question, and is opened again. */
async function loseConnection() {
  getConnection('a')!.websocket = {} as WebSocket
  for (const { action } of [...asked]) await answer(action, expired)
}

beforeEach(async () => {
  openTestPage()
  await loadTranslations('en')
  vi.useFakeTimers({ now: 1_000_000_000_000 })
  linkManagerStore({ agent: 'a' })
  connect('1.1.55')
})
afterEach(() => {
  asked.length = 0
  notificationService.clear()
  dropConnection('a')
  linkManagerStore(undefined)
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('counts a stop down until the server goes, on whatever screen the operator is', async () => {
  const actions = useActionsStore()
  actions.present('a', 7)
  void actions.runServerStop(server)
  void actions.runServerStop(server) // a second press
  expect(actions.actions).toHaveLength(1)
  expect(actions.toastActions).toEqual([])

  actions.unpresent('a', '7')
  expect(actions.toastActions[0]).toMatchObject({ serverName: '7', countdown: 13, countdownTotal: 13 })
  vi.advanceTimersByTime(12_000)
  expect(actions.actionFor('a', 7)?.countdown).toBe(1)
  actions.noteServerState('a', 7, 'server.stopping')
  expect(actions.actionFor('a', 7)?.countdown).toBeUndefined()

  await answer('server_stop', ok)
  expect(actions.actions).toEqual([])
  expect(toasts()).toEqual(['Server stopped'])
})

it.each([
  ['refused', refused, false, 'Failed to stop server: [server-busy] Backup running'],
  ['refused because it was killed', refused, true, 'Server killed'],
  ['never sent', unsent, false, 'Failed to stop server: The agent is not connected.'],
])('says how a stop ended that was %s', async (_case, reply, isKilled, text) => {
  const actions = useActionsStore()
  void actions.runServerStop(server)
  if (isKilled) actions.noteRestartKilled('a', 7)
  await answer('server_stop', reply)
  expect(toasts()).toEqual([text])
  expect(actions.actions).toEqual([])
})

it('takes a server for stopped that is, although the answer is lost on an open connection', async () => {
  const { letGo } = holdServer('a', 7, { known: { id: '7', state: 'server.running' } })
  const actions = useActionsStore()
  void actions.runServerStop(server)
  const stopped = { id: '7', state: 'server.stopped' } as const
  await vi.advanceTimersByTimeAsync(60_000) // its players are warned
  noteServerRecords('a', [stopped])
  await vi.advanceTimersByTimeAsync(10_000)
  await answer('server', { ...ok, server: stopped })
  expect(toasts()).toEqual(['Server stopped'])
  expect(actions.actions).toEqual([])
  letGo()
})

it.each([
  ['its agent says why', refused, 'server.exited', 'Failed to start server: [server-busy] Backup running'],
  ['its agent starts it again', undefined, 'server.running', 'Server start progressing'],
  [
    'its agent calls it started',
    ok,
    'server.exited',
    'The agent did not answer in time. It may have done it all the same.',
  ],
])('tells how a start ended whose server went down again before %s', async (_case, reply, state, text) => {
  const { letGo } = holdServer('a', 7, { known: { id: '7', state: 'server.stopped' } })
  const actions = useActionsStore()
  void actions.runServerStart(server)
  for (const state of ['server.start', 'server.exited'] as const) {
    noteServerRecords('a', [{ id: '7', state }])
    await vi.advanceTimersByTimeAsync(10_000)
  }
  await answer('server', { ...ok, server: { state: 'server.exited' } })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(toasts()).toEqual([])
  if (reply) await answer('server_start', reply)
  if (reply === ok) await vi.advanceTimersByTimeAsync(20_000) // it may come up again
  await answer('server', { ...ok, server: { state } })
  expect(toasts()).toEqual([text])
  letGo()
})

it('tells soon that a stop was called off elsewhere, although the agent never answers it', async () => {
  const running = { id: '7', state: 'server.running' } as const
  const { letGo } = holdServer('a', 7, { known: running })
  const actions = useActionsStore()
  void actions.runServerStop(server)
  for (const internal_state of [{ busy: true, action: 'server_stop' }, {}]) {
    noteServerRecords('a', [{ ...running, internal_state }])
    await vi.advanceTimersByTimeAsync(10_000)
  }
  for (const _ of ['look', 'refresh']) await answer('server', { ...ok, server: running })
  expect(toasts()).toEqual(['Shutdown cancelled'])
  letGo()
})

it('restarts through an old agent by a stop, even a refused one, and a start', async () => {
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  await answer('server_stop', refused)
  expect(actions.actions[0]?.phase).toBe('starting')
  await answer('server_start', ok)
  expect(toasts()).toEqual([
    'Failed to stop server: [server-busy] Backup running',
    'Server start progressing',
  ])
  expect(actions.actions).toEqual([])
})

it.each([
  ['was called off', 'cancelServerRestart', []],
  ['became a kill', 'noteRestartKilled', ['Server killed']],
] as const)('sends no start after a shutdown that %s', async (_case, end, texts) => {
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  actions[end]('a', 7)
  await answer('server_stop', refused)
  expect(asked).toEqual([])
  expect(toasts()).toEqual(texts)
  expect(actions.actions).toEqual([])
})

it('starts no server that is killed right after its agent has refused to stop it', async () => {
  const goingDown = { busy: true, action: 'server_stop' }
  const { letGo } = holdServer('a', 7, { known: { id: '7', state: 'server.running' } })
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  noteServerRecords('a', [{ id: '7', state: 'server.running', internal_state: goingDown }])
  await vi.advanceTimersByTimeAsync(0)
  await answer('server_stop', refused)
  actions.noteRestartKilled('a', 7)
  await answer('server', { ...ok, server: { id: '7', state: 'server.stopped' } })
  expect(asked).toEqual([])
  expect(toasts()).toEqual(['Server killed'])
  letGo()
})

it.each([
  ['refuses it then', '1.1.55', 'server_stop', refused, '[server-busy] Backup running'],
  ['refuses it without a reason', '1.1.55', 'server_stop', { status: 'error', error: '', details: '' }, ''],
  ['had accepted it', '1.1.56', 'server_restart', ok, ''],
])(
  'a restart that a colleague calls off is no failure, and stays to be read, when the agent %s',
  async (_case, version, action, reply, reason) => {
    connect(version)
    const isRunning = (internal_state: ServerRecord['internal_state']) => ({
      id: '7',
      state: 'server.running' as const,
      runtime_since: 'before',
      internal_state,
    })
    const { letGo } = holdServer('a', 7, { known: isRunning({ busy: false }) })
    const outcome = useActionsStore().runServerRestart(server)
    noteServerRecords('a', [isRunning({ busy: true, action })])
    await vi.advanceTimersByTimeAsync(0)
    await answer(action, reply)
    noteServerRecords('a', [isRunning({ busy: false })])
    if (reply === ok) {
      await vi.advanceTimersByTimeAsync(4_900)
      expect(toasts()).toEqual([]) // it may still go down
      await vi.advanceTimersByTimeAsync(100)
      noteServerRecords('a', [isRunning({ busy: false })])
    } else await answer('server', { ...ok, server: isRunning({ busy: false }) })
    expect(await outcome).toMatchObject({ status: 'called off' })
    const texts = reason ? { title: 'Shutdown cancelled', text: reason } : { text: 'Shutdown cancelled' }
    expect(notificationService.getNotifications()).toMatchObject([{ ...texts, duration: 0 }])
    expect(asked).toEqual([])
    letGo()
  },
)

it('goes on with a restart when the agent refuses to kill the server meanwhile', async () => {
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  await actions.runServerKill(['a', 7], async () => refused)
  await answer('server_stop', ok)
  await answer('server_start', ok)
  expect(toasts()).toEqual(['Server stopped', 'Server start progressing'])
})

it.each(['server.running', 'server.start'])(
  'takes a server that was killed during its restart for killed, not for crashed, also in the state %s',
  async state => {
    connect('1.1.56')
    getConnection('a')!.isAuthenticated = true
    const actions = useActionsStore()
    const outcome = actions.runServerRestart(server)
    await answer('server_restart', ok)
    await answer('server', { ...ok, server: { state } })
    actions.noteRestartKilled('a', 7)
    await vi.advanceTimersByTimeAsync(5_000)
    await answer('server', { ...ok, server: { state: 'server.exited' } })
    expect(await outcome).toEqual({ status: 'killed' })
    expect(toasts()).toEqual([])
  },
)

it.each([
  ['server.stopped', 2, 'Server stopped'], // somebody else may have killed it
  ['server.crashed', 1, 'Crashed server will be automatically restarted.'],
  ['server.removed', 1, 'The server has been removed.'],
])('says in words that a restart ended with %s', async (state, looks, reason) => {
  connect('1.1.56')
  getConnection('a')!.isAuthenticated = true
  void useActionsStore().runServerRestart(server)
  await answer('server_restart', ok)
  for (let look = 0; look < looks; look++) {
    await answer('server', { ...ok, server: { state } })
    await vi.advanceTimersByTimeAsync(5_000)
  }
  expect(toasts()).toEqual([`Failed to restart server: ${reason}`])
})

it.each([
  ['is done when the agent has refused that', refused, []],
  ['follows it when the agent has begun it', ok, ['server_stop']],
])('a stop takes back the start that a restart owes, and %s', async (_case, reply, requests) => {
  const actions = useActionsStore()
  const restart = actions.runServerRestart({ ...server, isQuiet: true })
  await answer('server_stop', ok)
  await answer('server_start', refused)
  const updating = { ...ok, server: { state: 'server.updating' } }
  await answer('server', updating)
  await answer('server', updating)
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', { ...ok, server: { state: 'server.stopped' } })

  const stop = actions.runServerStop({ ...server, isQuiet: true })
  await answer('server_start', reply)
  await answer('server', { ...ok, server: { state: reply === ok ? 'server.start' : 'server.stopped' } })
  expect(await restart).toEqual(reply === ok ? ok : { status: 'killed' })
  expect(asked.map(({ action }) => action)).toEqual(requests)
  if (requests.length) await answer('server_stop', ok)
  expect(await stop).toEqual(ok)
})

it.each([
  ['refuses it first', ['server_stop', 'server_stop_cancel'], refused],
  ['answers it last', ['server_stop_cancel', 'server_stop'], refused],
  ['says "ok" to both', ['server_stop', 'server_stop_cancel'], ok],
])('a cancelled stop is no failure when the agent %s', async (_case, order, stopReply) => {
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  void actions.cancelShutdown('a', 7, false)
  for (const action of order) await answer(action, action === 'server_stop' ? stopReply : ok)
  expect(toasts()).toEqual(['Shutdown cancelled'])
  expect(actions.actions).toEqual([])
  expect(asked).toEqual([])
})

it('learns from the server how a stop ended whose answer was lost with the connection', async () => {
  const actions = useActionsStore()
  void actions.runServerStop(server)
  await loseConnection()
  const stopping = {
    state: 'server.running',
    internal_state: { busy: true, action: 'server_stop' },
    game: { notifications: { shutdown: { timer: 1_500 } } },
  }
  const warning = Array(300).fill({ ...ok, server: stopping }) // its players are warned for 25 minutes
  for (const reply of [unsent, ...warning, { ...ok, server: { state: 'server.stopped' } }]) {
    expect(toasts()).toEqual([])
    await vi.advanceTimersByTimeAsync(5_000)
    await answer('server', reply)
  }
  expect(toasts()).toEqual(['Server stopped'])
  expect(actions.actions).toEqual([])
  await vi.advanceTimersByTimeAsync(5_000)
  expect(asked).toEqual([])
})

it('says that a stop failed whose request was lost too', async () => {
  const actions = useActionsStore()
  void actions.runServerStop(server)
  await loseConnection()
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', { ...ok, server: { state: 'server.running', internal_state: { busy: false } } })
  expect(toasts()).toEqual(['Failed to stop server: Connection lost'])
})

it.each<[string, (actions: ReturnType<typeof useActionsStore>) => unknown]>([
  ['killed', actions => actions.noteRestartKilled('a', 7)],
  ['updated', () => noteServerRecords('a', [{ id: '7', state: 'server.updating' }])],
])('starts no server that is %s when its turn comes', async (_case, happen) => {
  const actions = useActionsStore()
  let begin = () => {}
  const turn = new Promise<void>(done => (begin = done))
  const outcome = actions.runServerStart({ ...server, inTurn: start => turn.then(start) })
  happen(actions)
  begin()
  expect(await outcome).toEqual({ status: 'cancelled' })
  expect(asked).toEqual([])
})

it('starts no server in its turn that others have run and stopped while the connection was lost', async () => {
  const stopped = { state: 'server.stopped', runtime_since: '2026-03-03 07:00:00 +0000 UTC' } as const
  const { letGo } = holdServer('a', 7, { known: stopped })
  let begin = () => {}
  const turn = new Promise<void>(done => (begin = done))
  const outcome = useActionsStore().runServerStart({ ...server, inTurn: start => turn.then(start) })
  await loseConnection()
  begin()
  await vi.advanceTimersByTimeAsync(0)
  await answer('server', { ...ok, server: { ...stopped, runtime_since: '2026-03-05 07:00:00 +0000 UTC' } })
  expect(await outcome).toMatchObject({ error: 'in_use' })
  expect(asked).toEqual([])
  letGo()
})

it('asks for the start that a restart owes until the server runs', async () => {
  const actions = useActionsStore()
  const outcome = actions.runServerRestart({ ...server, isQuiet: true })
  await answer('server_stop', ok)
  getConnection('a')!.isAuthenticated = false
  await answer('server_start', unsent)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toEqual([])
  getConnection('a')!.isAuthenticated = true
  await vi.advanceTimersByTimeAsync(0)
  await answer('server', { ...ok, server: { state: 'server.stopped' } })
  await loseConnection()
  for (let look = 0; look < 2; look++) {
    await vi.advanceTimersByTimeAsync(5_000)
    await answer('server', { ...ok, server: { state: 'server.stopped' } })
  }
  await answer('server_start', { status: 'error', error: 'server-running', details: '' })
  await answer('server', { ...ok, server: { state: 'server.running' } })
  expect(await outcome).toEqual(ok)
})

it.each<['starts' | 'leaves alone', string, ServerRecord]>([
  ['leaves alone', 'others have run and stopped', { runtime_since: '2026-03-05 07:00:00 +0000 UTC' }],
  ['starts', 'is as it was, told in another form', { runtime_since: '2026-03-03T08:00:00.7+01:00' }],
  ['starts', 'tells no start any more', {}],
  ['starts', 'crashed', { state: 'server.crashed', runtime_since: '2026-03-05 07:00:00 +0000 UTC' }],
])('after a lost connection, a restart %s a server that %s', async (act, _case, news) => {
  const running = { state: 'server.running', runtime_since: '2026-03-03 07:00:00 +0000 UTC' } as const
  const { letGo } = holdServer('a', 7, { known: running })
  getConnection('a')!.isAuthenticated = true
  void useActionsStore().runServerRestart(server)
  await loseConnection()
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', { ...ok, server: { state: 'server.stopped' } })
  await answer('server', expired) // it can't be read at once
  await vi.advanceTimersByTimeAsync(5_000)
  for (let look = 0; look < 2; look++)
    await answer('server', { ...ok, server: { state: 'server.stopped', ...news } })
  if (act === 'starts') await answer('server_start', ok)
  else expect(asked).toEqual([])
  const inUse = 'Failed to start server: The server is in use.'
  expect(toasts()).toEqual([act === 'starts' ? 'Server start progressing' : inUse])
  letGo()
})

it('follows a restart whose answer was lost, also when the agent is idle between its halves', async () => {
  connect('1.1.56')
  getConnection('a')!.isAuthenticated = true
  const actions = useActionsStore()
  const outcome = actions.runServerRestart(server)
  await loseConnection()
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', { ...ok, server: { state: 'server.stopped' } })
  await answer('server', { ...ok, server: { state: 'server.start' } })
  await vi.advanceTimersByTimeAsync(5_000)
  await answer('server', { ...ok, server: { state: 'server.running' } })
  expect(await outcome).toEqual(ok)
})

it('shows no more than the countdown of an agent that was removed', async () => {
  connect('1.1.56')
  const actions = useActionsStore()
  void actions.runServerStop(server)
  dropConnection('a')
  expect(actions.toastActions).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(14_000)
  expect(actions.toastActions).toEqual([])

  await answer('server_stop', { status: 'error', error: 'expired' })
  expect(toasts()).toEqual([])
  expect(actions.actions).toEqual([])
})

it('watches a restart until the server is back', async () => {
  connect('1.1.56')
  getConnection('a')!.isAuthenticated = true
  const actions = useActionsStore()
  void actions.runServerRestart(server)
  await answer('server_restart', { ...ok, parameters: { restart_at: 1_000_000_030 } })
  expect(actions.toastActions[0]).toMatchObject({ phase: 'grace', countdown: 30 })

  const restarting = { busy: true, action: 'server_restart' }
  for (const reply of [
    { ...ok, server: { state: 'server.running', internal_state: restarting } },
    unsent,
    { ...ok, server: { state: 'server.stopped', internal_state: restarting } },
  ]) {
    await answer('server', reply)
    expect(actions.actions).toHaveLength(1)
    await vi.advanceTimersByTimeAsync(5_000)
  }
  await answer('server', { ...ok, server: { state: 'server.running', internal_state: { busy: false } } })
  expect(actions.actions).toEqual([])
})
