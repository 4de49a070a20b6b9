import type { ServerRecord, SubscriptionEvent } from '../protocol/servers'
import { isPlainObject } from '../values/isPlainObject'

/** How long a pushed figure stands over what a poll tells: the agent renews its record less often. */
const PUSH_COUNTS_MS = 8_000

/** What an event tells about a server's state or load; none for events about anything else. */
export function newsOf({ event, data }: SubscriptionEvent): ServerRecord | undefined {
  if (!isPlainObject(data)) return undefined
  // A sample's `id` is its own, not the server's.
  const { id: _, ...news } = data as ServerRecord
  const isMetrics = event === 'server.metrics' || 'cpu_usage' in news || 'memory_usage' in news
  const isState = typeof news.state === 'string' || typeof news.runtime_since === 'string'
  const hasPlayers = typeof news.a2s?.players === 'number'
  return isMetrics || isState || hasPlayers ? news : undefined
}

/** Whether two records tell the same of what the server does, and of what its agent does with it. */
export function isSamePhase(one: ServerRecord, other: ServerRecord) {
  const [work, otherWork] = [one.internal_state, other.internal_state]
  return (
    one.state === other.state &&
    !!work?.busy === !!otherWork?.busy &&
    (work?.action ?? '') === (otherWork?.action ?? '')
  )
}

/**
 * A record that the agent was asked for, with the load that it has pushed lately or that the record leaves out. Times
 * are in ms since 1970; without a push, `pushedAt` is 0.
 */
export function withPushedLoad(
  polled: ServerRecord,
  before: ServerRecord | undefined,
  pushedAt: number,
  now: number,
): ServerRecord {
  if (!before || (polled.state && polled.state !== before.state)) return polled
  const isRecent = now - pushedAt < PUSH_COUNTS_MS
  const pick = (name: 'cpu_usage' | 'memory_usage') =>
    isRecent ? (before[name] ?? polled[name]) : (polled[name] ?? before[name])
  return { ...polled, cpu_usage: pick('cpu_usage'), memory_usage: pick('memory_usage') }
}
