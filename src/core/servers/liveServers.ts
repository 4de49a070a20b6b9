import { effectScope, onScopeDispose, shallowReactive, watch, type EffectScope } from 'vue'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { unreadable } from '../asking/noAnswer'
import { usePolling } from '../asking/usePolling'
import { listenToTopic, renewTopic } from '../asking/useTopic'
import { isSignedIn } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { rememberServer } from './about'
import { keyOfServer } from './keyOfServer'
import { isSamePhase, newsOf, withPushedLoad } from './liveRecord'
import { metaFromFigures, metaFromQuery, unknownMeta, type ServerMeta } from './serverMeta'

const POLL_MS = 5_000
const RECORD_TIMEOUT_MS = 8_000
const QUERY_TIMEOUT_MS = 5_000

/** A game server as the whole page sees it. Read it in place: every field changes by itself. */
export interface LiveServer {
  /** The agent's label. */
  readonly agent: string
  /** Its id, as text. */
  readonly server: string
  /** What the agent reports about it; none before the first answer. */
  record?: ServerRecord
  meta: ServerMeta
  /** During this run the agent itself has seen players' figures, so the game lives. */
  hasFigures: boolean
  /** During this run the game was asked for its players, and the question has ended, with an answer or without. */
  wasAsked: boolean
  /** Its agent doesn't know it, or no longer. */
  isGone: boolean
  /** It is being given another id: until that is done, its agent may not know it. */
  isMoving: boolean
  /** The agent can't ask this game for its players. */
  isMute: boolean
  /** Asks the agent for the record now. Answers why it didn't come. */
  refresh(timeoutMs?: number): Promise<Failure | undefined>
}

interface Entry {
  live: LiveServer
  holders: number
  /** Those who want it fresh even if the agent pushes nothing. */
  pollers: number
  /** When the agent last pushed the load and the players, in ms since 1970. */
  loadPushedAt: number
  /** When anything was last heard of it. */
  heardAt: number
  playersPushedAt: number
  /** What was pushed before the first record came. */
  early: ServerRecord
  /** When a push last changed what the server does or what is done with it, in `moments`. */
  changedAt: number
  /** Answers can overtake each other: when the last one that counted was asked for, in `moments`. */
  takenAt: number
  isAskingGame: boolean
  /** During this run the game has answered a question itself. */
  hasAnswered: boolean
  upkeep: EffectScope
  polling?: EffectScope
}

const entries = shallowReactive(new Map<string, Entry>())

/** Grows with every question and every change that is pushed, so that it tells which came first. */
let moments = 0

/** The server, if anything on the page holds it at the moment. */
export const findLiveServer = (agent: string, server: ServerId) =>
  entries.get(keyOfServer(agent, server))?.live

/**
 * Keeps a server up to date while the component lives. However many parts of the page show it, its agent is asked
 * once. With `canWait` it isn't asked at once for what it told just now: a card may only be scrolled past.
 */
export function useLiveServer(
  agent: string,
  server: ServerId,
  { canWait = false, isPolled = true } = {},
): LiveServer {
  const { live, letGo } = holdServer(agent, server, { isPolled, canWait })
  onScopeDispose(letGo)
  return live
}

/**
 * `useLiveServer` for what outlives components, and for lists that need no more than what agents push: with `isPolled`
 * the agent is asked every few seconds, too. `known` is what a list has already told about the server.
 */
export function holdServer(
  agent: string,
  server: ServerId,
  {
    known,
    isPolled = false,
    canWait = false,
  }: { known?: ServerRecord; isPolled?: boolean; canWait?: boolean } = {},
): { live: LiveServer; letGo: () => void } {
  const key = keyOfServer(agent, server)
  const entry = entries.get(key) ?? openEntry(key, agent, server)
  if (known && !entry.live.record) takeRecord(entry, known)
  entry.holders++
  if (isPolled && entry.pollers++ === 0) startPolling(entry, canWait)

  let isHeld = true
  function letGo() {
    if (!isHeld) return
    isHeld = false
    entry.holders--
    if (isPolled && --entry.pollers === 0) entry.polling?.stop()
    // Whoever comes next on the same screen change takes it over as it is.
    queueMicrotask(() => {
      if (entry.holders > 0 || entries.get(key) !== entry) return
      entries.delete(key)
      entry.upkeep.stop()
    })
  }
  return { live: entry.live, letGo }
}

/** For `noteServerRecords`, before the agent is asked. */
export const beginQuestion = () => ++moments

/** What an agent's list tells about its servers, for those that somebody holds. `askedAt` is from `beginQuestion`. */
export function noteServerRecords(
  agent: string,
  records: readonly ServerRecord[],
  askedAt = beginQuestion(),
) {
  for (const record of records) {
    rememberServer(agent, record)
    const entry = entries.get(keyOfServer(agent, record.id ?? ''))
    if (!entry || askedAt < entry.takenAt || isOvertaken(entry, record, askedAt)) continue
    entry.takenAt = askedAt
    // Agents may leave out of a list what only the server's own view needs.
    takeRecord(entry, { ...entry.live.record, ...record })
  }
}

function openEntry(key: string, agent: string, server: ServerId): Entry {
  const live: LiveServer = shallowReactive<LiveServer>({
    agent,
    server: String(server),
    meta: unknownMeta,
    hasFigures: false,
    wasAsked: false,
    isGone: false,
    isMoving: false,
    isMute: false,
    refresh: timeoutMs => refresh(entry, timeoutMs),
  })
  const entry: Entry = {
    live,
    holders: 0,
    pollers: 0,
    loadPushedAt: 0,
    heardAt: 0,
    playersPushedAt: 0,
    early: {},
    changedAt: 0,
    takenAt: 0,
    isAskingGame: false,
    hasAnswered: false,
    upkeep: effectScope(true),
  }
  entries.set(key, entry)
  entry.upkeep.run(() => {
    onScopeDispose(
      listenToTopic(agent, server, event => {
        const news = newsOf(event)
        if (!news) return
        const known = live.record ?? entry.early
        const record = { ...known, ...news }
        if (!isSamePhase(known, record)) entry.changedAt = ++moments
        if (!live.record) {
          entry.early = record // a part of a record is none
          return
        }
        if ('cpu_usage' in news || 'memory_usage' in news) entry.loadPushedAt = Date.now()
        setRecord(entry, record)
        takeFigures(entry, news)
      }),
    )
  })
  return entry
}

function takeFigures(entry: Entry, { a2s }: ServerRecord) {
  const { live } = entry
  if (live.record?.state !== 'server.running' || typeof a2s?.players !== 'number') return
  entry.playersPushedAt = Date.now()
  live.hasFigures = true
  live.meta = metaFromFigures(live.meta, a2s)
}

function takeRecord(entry: Entry, record: ServerRecord) {
  entry.live.isGone = false
  setRecord(entry, withPushedLoad(record, entry.live.record, entry.loadPushedAt, Date.now()))
  const { live } = entry
  // Until the game has answered, the agent's own figures do.
  if (live.meta.status === null && record.state === 'server.running') {
    live.meta = metaFromFigures(live.meta, record.a2s)
  }
}

function setRecord(entry: Entry, record: ServerRecord) {
  const { live } = entry
  const wasRunning = live.record?.state === 'server.running'
  const isFirst = !live.record
  live.record = record
  rememberServer(live.agent, record)
  entry.heardAt = Date.now()
  const isRunning = record.state === 'server.running'
  if (isRunning === wasRunning) return
  if (!isRunning) {
    live.hasFigures = live.wasAsked = entry.hasAnswered = false
    live.meta = { ...unknownMeta, gameVersion: live.meta.gameVersion }
  } else if (!isFirst) void renewTopic(live.agent, live.server)
}

function startPolling(entry: Entry, canWait: boolean) {
  const { live } = entry
  entry.polling = effectScope(true)
  let isFreshEnough = canWait && live.meta.status !== null && Date.now() - entry.heardAt < POLL_MS
  entry.polling.run(() => {
    usePolling(async () => {
      const isDone = isFreshEnough
      isFreshEnough = false
      if (isDone || !isSignedIn(live.agent)) return
      await refresh(entry)
      await askGame(entry)
    }, POLL_MS)
    watch(
      () => isSignedIn(live.agent) && live.record?.state === 'server.running',
      isUp => isUp && askGame(entry),
    )
    watch(
      () => isSignedIn(live.agent),
      isBack => isBack && refresh(entry),
    )
  })
}

async function refresh(entry: Entry, timeoutMs = RECORD_TIMEOUT_MS): Promise<Failure | undefined> {
  const { live } = entry
  const askedAt = beginQuestion()
  const reply = await askAgent(live.agent, 'server', { server: live.server }, timeoutMs)
  if (askedAt < entry.takenAt) return undefined
  if (reply.status === 'error') {
    if (reply.error !== 'unknown-server') return reply
    entry.takenAt = askedAt
    live.isGone = !live.isMoving
    return reply
  }
  if (!reply.server) return unreadable
  if (isOvertaken(entry, reply.server, askedAt)) return refresh(entry, timeoutMs)
  entry.takenAt = askedAt
  takeRecord(entry, reply.server)
  return undefined
}

/**
 * Whether an answer is older than what the agent has pushed since the question. For a first record that only matters if
 * the two differ.
 */
const isOvertaken = ({ live, early, changedAt }: Entry, answer: ServerRecord, askedAt: number) =>
  askedAt < changedAt && (live.record !== undefined || !isSamePhase(answer, early))

/** Players, map and game version. What the agent pushes may lack the version, so each run's game has to answer once. */
async function askGame(entry: Entry) {
  const { live } = entry
  const isRunning = () => live.record?.state === 'server.running'
  const isPushed = () => live.meta.status === true && Date.now() - entry.playersPushedAt < 2 * POLL_MS
  if (!isRunning() || live.isMute || entry.isAskingGame || (isPushed() && entry.hasAnswered)) return
  const query = { server: live.server, query: 'server_info' } as const
  const { playersPushedAt } = entry
  entry.isAskingGame = true
  const reply = await askAgent(live.agent, 'server_a2s', query, QUERY_TIMEOUT_MS)
  entry.isAskingGame = false
  if (!isRunning()) return
  live.wasAsked = true
  if (reply.status === 'ok') {
    entry.hasAnswered = true
    const { playerCount } = live.meta
    live.meta = metaFromQuery(live.meta, reply)
    // Players that were pushed meanwhile are newer.
    if (entry.playersPushedAt !== playersPushedAt) live.meta = { ...live.meta, playerCount }
  } else if (isRefused(reply) && !isPushed()) live.meta = { ...live.meta, status: false }
}
