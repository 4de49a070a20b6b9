import type { ServerRecord } from '@/core/protocol/servers'
import { parseIso8601 } from '@/core/values/timestamps'
import { getFeatureConfig } from '@/core/titles/titles'

const USUAL_THRESHOLD_SECONDS = 300

/**
 * A server that has run for long enough and still gives no sign of life: neither players' figures nor a remote
 * console. Its host's clock may be slow, so a start that was seen counts from then on. Times are in ms since 1970.
 */
export function seemsStuck(record: ServerRecord, hasFigures: boolean, now: number, startSeenAt = 0) {
  const check = getFeatureConfig(record.title, 'livenessCheck')
  if (!check?.enabled || record.state !== 'server.running') return false
  if (hasFigures || record.internal_state?.rcon_connected === true) return false

  const startedAt = Math.max(parseIso8601(record.runtime_since) ?? now, startSeenAt)
  const runtimeSeconds = Math.floor((now - startedAt) / 1000)
  return runtimeSeconds >= (check.runtimeThreshold ?? USUAL_THRESHOLD_SECONDS)
}
