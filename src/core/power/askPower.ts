import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { unanswered } from '../asking/noAnswer'
import { until } from '../asking/until'
import { untilBack } from '../asking/untilBack'
import { getConnection } from '../connections/registry'
import type { Answer, Failure } from '../protocol/envelope'
import type { ServerId, ServerRecord, ServerState } from '../protocol/servers'
import { holdServer } from '../servers/liveServers'
import { outlastWork } from '../servers/outlastWork'
import { isStopping, isUp, isWorkedOn } from '../servers/serverStates'
import { awakeMs, HOUR, pause } from '../values/time'

type PowerAction = 'server_start' | 'server_stop' | 'server_restart'
type PowerAnswer = Answer<'server_restart'>
/** From `prepareStart`. */
export type AskStart = () => Promise<PowerAnswer | undefined>

const TIMEOUT_MS = 600_000
const LOOK_MS = 5_000
/** How long the reason may come after a server that was to start has gone down again. */
const REASON_MS = 30_000
const ON_THE_WAY: ServerState[] = ['server.start', 'server.stopping']

/** The request went down with its connection, and the agent has done nothing. */
const lost: Failure = { status: 'error', error: 'lost', details: '' }

/**
 * Starts, stops or restarts a server, which takes an agent up to minutes to answer. An answer that was lost with its
 * connection never comes, and players can be warned for longer than anybody waits for one: then the server shows how it
 * ended, once the agent is back.
 */
export async function askPower(agent: string, action: PowerAction, server: ServerId): Promise<PowerAnswer> {
  const socket = getConnection(agent)?.websocket
  const askedAt = awakeMs()
  const answered = new AbortController()
  const asking = askAgent(agent, action, { server }, TIMEOUT_MS)
  const answer = await Promise.race([asking, untilSettled(agent, action, server, answered.signal)])
  answered.abort()
  if (answer.status === 'ok' || answer.error !== 'expired') return answer
  const isLost = getConnection(agent)?.websocket !== socket
  let late: PowerAnswer | undefined
  void asking.then(reply => (late = reply))

  let deadline = awakeMs() + TIMEOUT_MS
  // A stop that was called off needn't ever be answered.
  const reasonBy = awakeMs() + (action === 'server_start' ? REASON_MS : 0)
  while (getConnection(agent) && awakeMs() < deadline) {
    await pause(LOOK_MS)
    const reply = await askAgent(agent, 'server', { server })
    if (reply.status === 'error' && reply.error === 'unknown-server') return reply
    if (reply.status !== 'ok') continue
    if (isStopping(reply.server)) {
      // Its players may be warned for longer still. A game that hangs after that is given up.
      const warnedMs = (Number(reply.server?.game?.notifications?.shutdown?.timer) || 0) * 1000
      deadline = Math.max(deadline, askedAt + warnedMs + TIMEOUT_MS)
      continue
    }
    // Between its halves a restart looks like none: what becomes of it is followed from here on.
    if (action === 'server_restart' || isUp(reply.server) === (action === 'server_start'))
      return { status: 'ok' }
    if (isWorkedOn(reply.server)) continue // it may still be at it
    if (isLost) return lost
    // The server isn't as it was to be: a late refusal says why, while a late "ok" is out of date.
    if (late?.status === 'error') return late
    if (awakeMs() >= reasonBy) return answer
  }
  return answer
}

/** On an open connection an answer can be lost too: then the server has moved, and its agent is done with it for a while. */
async function untilSettled(agent: string, action: PowerAction, server: ServerId, answered: AbortSignal) {
  const { live, letGo } = holdServer(agent, server)
  answered.addEventListener('abort', letGo)
  let hasMoved = false
  const isSettled = () => {
    const { record } = live
    if (!record?.state) return false
    hasMoved ||= action === 'server_start' ? isUp(record) : !isUp(record) || isStopping(record)
    return hasMoved && !isWorkedOn(record) && !ON_THE_WAY.includes(record.state)
  }
  do await until(isSettled, answered)
  while (!answered.aborted && (await until(() => !isSettled(), answered, LOOK_MS)))
  return unanswered
}

/**
 * Starts a server that was taken down only to be started again. A scheduled task may take it while it is down; the start
 * is asked for again after that, for an hour. `isWanted` says whether it still is to come up, `inTurn` holds each request
 * back until it is this server's turn: while a task has it, others have theirs.
 */
export async function startAgain(
  agent: string,
  server: ServerId,
  askStart: AskStart,
  isWanted: () => boolean,
  inTurn = <Result>(start: () => Promise<Result>) => start(),
): Promise<PowerAnswer | undefined> {
  const deadline = awakeMs() + HOUR
  for (let isRepeated = false; ; isRepeated = true) {
    const answer = await inTurn(() => askOwedStart(agent, server, askStart, isWanted))
    if (!answer || answer.status === 'ok' || !isRefused(answer)) return answer
    const isEnough = (record: ServerRecord) => isUp(record) || !isWanted()
    const { wasBusy, record } = await outlastWork(agent, server, { deadline, isEnough })
    if (isUp(record)) return { status: 'ok' }
    // The task may have ended right before the look at it.
    const mayHelp = wasBusy || (answer.error === 'server-busy' && !isRepeated)
    if (!mayHelp || !isWanted()) return answer
  }
}

/** A lost connection must not leave the server down. What isn't wanted any more is never sent. */
async function askOwedStart(
  agent: string,
  server: ServerId,
  askStart: AskStart,
  isWanted: () => boolean,
): Promise<PowerAnswer | undefined> {
  const deadline = awakeMs() + TIMEOUT_MS
  for (;;) {
    const answer = await askStart()
    if (!answer || answer.status === 'ok' || answer.error === 'in_use') return answer
    const isMissed = answer.error === 'lost' || answer.error === 'unsent'
    if (isMissed) {
      await pause(LOOK_MS)
      await untilBack(agent, deadline - awakeMs())
    }
    if (!getConnection(agent) || !isWanted()) return answer

    // It may run by now, started by the agent itself or by another operator.
    const reply = await askAgent(agent, 'server', { server })
    if (reply.status === 'ok' && isUp(reply.server)) return { status: 'ok' }
    if (!isMissed || awakeMs() >= deadline) return answer
  }
}
