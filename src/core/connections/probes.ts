import type { AgentStatusDocument } from '../protocol/session'
import { parseJson } from '../values/parseJson'
import { buildAgentHttpUrl } from './addresses'
import { lookUpAddress, lookUpIpData } from './hostFacts'
import { getConnection, isInUse, type AgentConnection, type ReachabilityReason } from './registry'

export interface StatusProbeResult {
  ok: boolean
  reason?: ReachabilityReason
  /** What the address answered, when that was JSON. */
  payload?: AgentStatusDocument
}

export interface CredentialProbeResult {
  ok: boolean
  reason?: ReachabilityReason
  statusCode?: number
}

/** Asks the address whether an agent is there. Never rejects. */
export async function probeAgentStatus(statusURL: string, timeoutMs = 5_000): Promise<StatusProbeResult> {
  if (!statusURL) return { ok: false, reason: 'network' }
  try {
    const { ok, status, text } = await get(buildAgentHttpUrl(statusURL), timeoutMs)
    if (!ok) return { ok: false, reason: await explainStatus(statusURL, status) }

    const payload = parseJson(text) as AgentStatusDocument | undefined
    return isAgentStatusPayload(payload) ? { ok: true, payload } : { ok: false, reason: 'not_agent', payload }
  } catch (cause) {
    return { ok: false, reason: await findDistrust(statusURL, classifyNetworkError(cause)) }
  }
}

/**
 * Asks an agent whether it accepts the credentials, without opening a connection. Never rejects.
 */
export async function probeAgentCredentials(
  statusURL: string,
  username: string,
  password: string,
  timeoutMs = 5_000,
): Promise<CredentialProbeResult> {
  if (!statusURL || !username || !password) return { ok: false, reason: 'session_rejected' }
  try {
    const { status } = await get(buildAgentHttpUrl(statusURL, '/ws'), timeoutMs, {
      Authorization: `Basic ${btoa(`${username}:${password}`)}`,
    })
    // Past the sign-in the agent misses the upgrade to a socket, and says so with 400.
    if (status === 400) return { ok: true, statusCode: status }
    if (status === 429) return { ok: false, reason: 'temporarily_blocked', statusCode: status }
    // An agent or gateway that fails says nothing about the credentials.
    const reason = status >= 500 ? await explainStatus(statusURL, status) : 'session_rejected'
    return { ok: false, reason, statusCode: status }
  } catch (cause) {
    return { ok: false, reason: await findDistrust(statusURL, classifyNetworkError(cause)) }
  }
}

/** The time limit is for the whole answer. */
async function get(url: string, timeoutMs: number, headers?: Record<string, string>) {
  const answer = await fetch(url, { headers, cache: 'no-store', signal: AbortSignal.timeout(timeoutMs) })
  return { ok: answer.ok, status: answer.status, text: await readStart(answer) }
}

/** A status is short, but 200 kB can unpack to so much that receiving it keeps the page busy for seconds, each time. */
async function readStart({ body }: Response) {
  const reader = body?.pipeThrough(new TextDecoderStream()).getReader()
  let text = ''
  while (reader && text.length < 1_000_000) {
    const { done, value } = await reader.read()
    if (done) return text
    text += value
  }
  reader?.cancel().catch(() => {}) // it may just have run out of time
  return text
}

/** With 502 the gateway of browser mode says that it reaches nothing. */
const explainStatus = (statusURL: string, status: number) =>
  status === 502 ? findDistrust(statusURL, 'network') : 'network'

/** Browsers keep to themselves that they refused a certificate; host and gateway find out. */
async function findDistrust(statusURL: string, reason: ReachabilityReason): Promise<ReachabilityReason> {
  if (reason !== 'network' || !statusURL.startsWith('https:')) return reason
  // A gateway may not know.
  if (!(await exfunctions.isDistrusted(statusURL).catch(() => false))) return reason
  return (await exfunctions.findRenewedKey(statusURL).catch(() => null)) ? 'key_changed' : 'tls'
}

export function classifyNetworkError(error: unknown): 'timeout' | 'tls' | 'network' {
  const { name = '', message = '' } = (error ?? {}) as Partial<Error>
  if (name === 'AbortError' || name === 'TimeoutError' || /aborted|timeout/i.test(message)) return 'timeout'
  return /ssl|tls|cert/i.test(message) ? 'tls' : 'network'
}

export function isAgentStatusPayload(document: unknown): document is AgentStatusDocument {
  const version = (document as AgentStatusDocument | undefined)?.agent?.version
  return typeof version === 'string' && version !== ''
}

/**
 * Finds out whether an agent can be reached and notes in its connection what is learnt. Never rejects.
 */
export async function checkAgentAvailability(agentLabel: string): Promise<boolean> {
  const record = getConnection(agentLabel)
  if (!record) {
    console.error(`[${agentLabel}] Connection not found in store`)
    return false
  }

  // A connection that comes about meanwhile knows better than the check how the agent is.
  if (!isInUse(record) && !record.signInFailure) record.availability = 'checking'
  const { ok, reason, payload } = await probeAgentStatus(record.statusURL)
  record.agentStatus = payload

  if (!ok) {
    console.warn(`[${agentLabel}] Agent not available: ${reason}`)
    if (!record.isConnected) record.reachabilityReason = reason
    if (!isInUse(record)) record.availability = reason === 'not_agent' ? 'unavailable' : 'error'
    return false
  }

  record.lastSeen = Date.now()
  record.reachabilityReason = record.signInFailure
  void lookUpPlace(record)
  if (!isInUse(record)) record.availability = record.signInFailure ? 'error' : 'available'
  return true
}

/** No agent waits for these services. */
async function lookUpPlace(record: AgentConnection) {
  if (!record.ip_addr) await lookUpAddress(record)
  await lookUpIpData(record)
}
