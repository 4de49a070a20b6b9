/*
 * Turns a server's record and the agent's replies into a list of health issues.
 * `checkServerHealth` works out the uptime, runs four checks in a fixed order and keeps what they
 * found; a check without a finding yields `false`. The A2S and RCON checks wait for a minimum
 * uptime, while those for restarts and crash dumps run at any uptime. A failed request for events
 * or files is logged and counts as no finding, whereas a failed A2S query is itself the finding.
 */
import { askAgent } from '@/core/asking/askAgent'
import type { ServerRecord } from '@/core/protocol/servers'
import { listFolder } from '@/core/servers/listFolder'
import { translate } from '@/core/texts/texts'
import { parseIso8601 } from '@/core/values/timestamps'

/**
 * Title and description are translated, while `details` is plain English with the numbers filled
 * in.
 */
export interface HealthIssue {
  type: 'a2s_failure' | 'a2s_timeout' | 'rcon_failure' | 'rapid_restarts' | 'crash_dumps'
  severity: 'warning' | 'critical'
  title: string
  description: string
  /** The figures behind it. */
  details: string
}

const HOUR_S = 3_600
/**
 * The most starts that are still fine within two hours; the sixth raises the issue.
 */
const MANY_STARTS = 5
/**
 * Takes "server.started", "server_restart" and the like. The anchors keep out longer names, and
 * "server.stopped" doesn't match.
 */
const START_EVENT = /^server[._](re)?start(ed)?$/

/** A game takes a while until it answers queries, and longer until its remote console does. */
const ANSWERS_AFTER_S = 60
const RCON_AFTER_S = 120

/** In whole seconds; 0 when the agent doesn't tell the start. */
export function uptimeOf({ runtime_since }: ServerRecord, now: number): number {
  // The parsed start is in milliseconds like `now`, so 90,500 ms of running give 90 s.
  const since = parseIso8601(runtime_since)
  return since === null ? 0 : Math.floor((now - since) / 1_000)
}

/** Looks for signs of trouble in a running server, one after the other. */
export async function checkServerHealth(
  agent: string,
  server: string,
  record: ServerRecord,
  now: number,
): Promise<HealthIssue[]> {
  const uptime = uptimeOf(record, now)
  const minutes = Math.floor(uptime / 60)
  // The entries are evaluated from top to bottom, each awaited before the next request goes out.
  // Both limits are exclusive: at exactly 60 s no A2S query is sent. An unknown start gives an
  // uptime of 0 and so skips the first two checks.
  const issues = [
    uptime > ANSWERS_AFTER_S && (await checkA2sResponse(agent, server, minutes)),
    uptime > RCON_AFTER_S && checkRconConnection(record, minutes),
    await checkRapidRestarts(agent, server, now),
    await checkCrashDumps(agent, server),
  ]
  return issues.filter(issue => !!issue)
}

async function checkA2sResponse(
  agent: string,
  server: string,
  minutes: number,
): Promise<HealthIssue | false> {
  const reply = await askAgent(agent, 'server_a2s', { server, query: 'server_info' }, 5_000)
  if (reply.status === 'ok') return false
  const wasAsked = reply.error !== 'unsent'
  return {
    type: wasAsked ? 'a2s_failure' : 'a2s_timeout',
    severity: 'warning',
    title: translate('ServerStatusAlert.issues.a2s.title'),
    description: translate(
      wasAsked ? 'ServerStatusAlert.issues.a2s.description' : 'ServerStatusAlert.issues.a2s.timeout',
    ),
    details: wasAsked
      ? `Server has been running for ${minutes} minutes but A2S queries are failing.`
      : `A2S query timed out after server uptime of ${minutes} minutes.`,
  }
}

function checkRconConnection({ internal_state }: ServerRecord, minutes: number): HealthIssue | false {
  // A record without an internal state raises nothing, since RCON must be explicitly enabled. A
  // missing `rcon_connected` counts as not connected.
  if (internal_state?.rcon_enabled !== true || internal_state.rcon_connected) return false
  return {
    type: 'rcon_failure',
    severity: 'warning',
    title: translate('ServerStatusAlert.issues.rcon.title'),
    description: translate('ServerStatusAlert.issues.rcon.description'),
    details: `RCON is enabled but not connected after ${minutes} minutes of uptime.`,
  }
}

async function checkRapidRestarts(agent: string, server: string, now: number): Promise<HealthIssue | false> {
  // The date in UTC, such as "2026-03-03"; the query covers this one day.
  const today = new Date(now).toISOString().slice(0, 10)
  const reply = await askAgent(agent, 'query_server_events', { server, start_date: today, end_date: today })
  if (reply.status !== 'ok') console.warn('Failed to check server events:', reply.error)
  const events = (reply.status === 'ok' && reply.parameters?.events) || []
  // An event without a name or date falls back to values that can't pass the filter. Event dates
  // are in seconds, so `now` is divided before the 7,200 s of the window are taken off.
  const starts = events.filter(
    ({ event = '', date = 0 }) => START_EVENT.test(event) && date >= now / 1_000 - 2 * HOUR_S,
  ).length
  if (starts <= MANY_STARTS) return false
  return {
    type: 'rapid_restarts',
    severity: 'critical',
    title: translate('ServerStatusAlert.issues.restarts.title'),
    description: translate('ServerStatusAlert.issues.restarts.description'),
    details: `${starts} restarts detected in the last 2 hours, indicating potential server instability.`,
  }
}

async function checkCrashDumps(agent: string, server: string): Promise<HealthIssue | false> {
  const found = await listFolder(agent, server, { root: 'profiles', levels: 1, timeoutMs: 15_000 })
  if (found.status !== 'ok') console.warn('Failed to check MDMP files:', found.error)
  // The ending is matched in any case, so "crash.MDMP" counts, but a folder named "old.mdmp"
  // doesn't.
  const names = (found.status === 'ok' ? found.entries : [])
    .filter(({ name, isFolder }) => !isFolder && /\.mdmp$/i.test(name))
    .map(({ name }) => name)
  if (names.length === 0) return false
  return {
    type: 'crash_dumps',
    severity: 'critical',
    title: translate('ServerStatusAlert.issues.crashes.title'),
    description: translate('ServerStatusAlert.issues.crashes.description'),
    details: `${names.length} crash dump file(s) found in profiles directory: ${names.join(', ')}`,
  }
}
