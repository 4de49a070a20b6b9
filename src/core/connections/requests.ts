import { writeExactJson } from '@/core/exactNumbers'
import type { AgentReply, AgentRequest } from '@/core/protocol/envelope'
import { generateIdempotenceKey } from '@/core/randomText'
import { getConnection, type AgentConnection } from './registry'

interface PendingRequest {
  resolve: (reply: AgentReply) => void
  timer: ReturnType<typeof setTimeout>
  /** When it was sent, in milliseconds. */
  start: number
}

/** The unanswered requests to all agents, by their id. */
export const pendingRequests = new Map<string, PendingRequest>()

const LATENCIES_KEPT = 50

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
    const timer = setTimeout(() => {
      pendingRequests.delete(id)
      resolve({ idempotence: id, status: 'error', error: 'expired' })
    }, timeoutMs)
    pendingRequests.set(id, { resolve, timer, start: performance.now() })
  })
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
export function answerRequest(record: AgentConnection, reply: AgentReply): void {
  const pending = pendingRequests.get(reply.idempotence!)
  if (!pending) return

  pendingRequests.delete(reply.idempotence!)
  clearTimeout(pending.timer)
  pending.resolve(reply)
  record.latencies = [...record.latencies.slice(1 - LATENCIES_KEPT), performance.now() - pending.start]
}
