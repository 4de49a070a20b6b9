import { writeExactJson } from '../values/exactNumbers'
import type { AgentReply, AgentRequest } from '../protocol/envelope'
import { generateIdempotenceKey } from '../values/randomText'
import { OVERSLEPT_MS } from '../values/time'
import { getConnection, type AgentConnection } from './registry'

interface PendingRequest {
  /** Only it can bring the answer. */
  socket: WebSocket | undefined
  resolve: (reply: AgentReply) => void
  /** When it was sent and when it expires, in milliseconds. */
  start: number
  end: number
  mayBeLong: boolean
}

/** The unanswered requests to all agents, by their id. */
const pendingRequests = new Map<string, PendingRequest>()

const LATENCIES_KEPT = 50

/** Whoever grants an answer this much time expects a long one. */
const LONG_ANSWER_MS = 30_000

/**
 * Sends a request and waits for its answer; without one in time, the answer is the error "expired". Rejects only
 * when the request can't be sent. Screens use `askAgent`, which knows the actions and never rejects.
 */
export function sendRequest(
  agentLabel: string,
  request: AgentRequest,
  timeoutMs = 10_000,
): Promise<AgentReply> {
  return new Promise((resolve, reject) => {
    const record = getConnection(agentLabel)
    if (!record?.isConnected) {
      const state = `exists=${record !== undefined}, connected=${record?.isConnected ?? false}`
      reject(new Error(`[${agentLabel}] WebSocket is not connected (${state})`))
      return
    }

    const id = send(record, request)
    const start = performance.now()
    const end = start + timeoutMs
    const mayBeLong = timeoutMs >= LONG_ANSWER_MS
    pendingRequests.set(id, { socket: record.websocket, resolve, start, end, mayBeLong })
    expireBy(end)
  })
}

// One timer serves all requests, set for the next one to expire: a timer for each would cost more than the rest of
// the request.
let nextExpiry = Infinity
let expiryTimer: ReturnType<typeof setTimeout> | undefined

function expireBy(end: number) {
  if (end >= nextExpiry) return
  clearTimeout(expiryTimer)
  nextExpiry = end
  expiryTimer = setTimeout(expireOverdue, end - performance.now())
}

/** By then a connection that hasn't outlasted a sleep is given up. On one that has, the answer may wait already. */
const WAKING_MS = 20_000

function expireOverdue() {
  const now = performance.now()
  const lateMs = now - nextExpiry
  if (lateMs > OVERSLEPT_MS) {
    // What was asked since the machine woke hasn't slept.
    for (const request of pendingRequests.values())
      if (request.start < nextExpiry) request.end += lateMs + WAKING_MS
  }
  nextExpiry = Infinity
  for (const [id, { resolve, end }] of pendingRequests) {
    if (end > now) {
      expireBy(end)
    } else {
      pendingRequests.delete(id)
      resolve({ idempotence: id, status: 'error', error: 'expired' })
    }
  }
}

export const awaitsAnswer = (socket: WebSocket | undefined) =>
  !!socket && [...pendingRequests.values()].some(request => request.socket === socket)

/** Whether an answer is awaited over this socket that may take long to come. */
export const awaitsLongAnswer = (socket: WebSocket | undefined) =>
  [...pendingRequests.values()].some(request => request.socket === socket && request.mayBeLong)

/** Ends what was asked over a socket that has closed: no answer can come any more. */
export function endRequests(socket: WebSocket | undefined) {
  for (const [id, request] of pendingRequests) {
    if (request.socket !== socket) continue
    pendingRequests.delete(id)
    request.resolve({ idempotence: id, status: 'error', error: 'expired' })
  }
}

/** Sends a request whose answer nobody waits for; it arrives on the bus like every message. */
export function sendRequestNoWait(agentLabel: string, request: AgentRequest): Error | undefined {
  const record = getConnection(agentLabel)
  if (!record?.isConnected) return new Error(`[${agentLabel}] WebSocket is not connected`)
  try {
    send(record, request)
  } catch {
    // The socket is closing: whoever doesn't wait for an answer needn't know.
  }
  return undefined
}

function send(record: AgentConnection, request: AgentRequest): string {
  const id = (request.idempotence = generateIdempotenceKey())
  const text = writeExactJson(request)
  record.dataSent += text.length
  record.websocket!.send(text)
  return id
}

/** Hands an answer to the request that waits for it, if one does. */
export function answerRequest({ latencies }: AgentConnection, reply: AgentReply): void {
  const pending = pendingRequests.get(reply.idempotence!)
  if (!pending) return

  pendingRequests.delete(reply.idempotence!)
  pending.resolve(reply)
  latencies.push(performance.now() - pending.start)
  if (latencies.length > LATENCIES_KEPT) latencies.shift()
}
