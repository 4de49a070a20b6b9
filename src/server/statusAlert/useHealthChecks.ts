import { ref, shallowRef } from 'vue'
import type { ServerRecord } from '@/core/protocol/servers'
import { usePolling } from '@/core/asking/usePolling'
import { checkServerHealth, uptimeOf, type HealthIssue } from './serverHealth'

export const CHECK_INTERVAL_MS = 30_000
const KEPT_CHECKS = 10

/** How a check went, for whoever looks for a fault in it. */
export interface HealthCheckRecord {
  /** Its start, in ms since 1970. */
  timestamp: number
  /** In ms. */
  duration: number
  serverUptime: number
  issuesFound?: number
  issues?: HealthIssue[]
  error?: string
}

/** The signs of trouble in a server. What its last run left stays known after its end. */
export function useHealthChecks(
  agent: string,
  server: string,
  record: () => ServerRecord,
  keepsHistory: () => boolean,
) {
  const issues = shallowRef<HealthIssue[]>([])
  const isChecking = ref(false)
  const lastCheck = ref<number>()
  let checkHistory: HealthCheckRecord[] = []

  async function runHealthCheck() {
    if (isChecking.value || record().state !== 'server.running') return
    isChecking.value = true
    const timestamp = Date.now()
    const serverUptime = uptimeOf(record(), timestamp)
    let outcome: Pick<HealthCheckRecord, 'issues' | 'issuesFound' | 'error'>
    try {
      issues.value = await checkServerHealth(agent, server, record(), timestamp)
      lastCheck.value = Date.now()
      outcome = { issuesFound: issues.value.length, issues: [...issues.value] }
    } catch (cause) {
      console.error('Server health check failed:', cause)
      outcome = { error: (cause as Error).message }
    }
    isChecking.value = false
    if (!keepsHistory()) return
    const check = { timestamp, duration: Date.now() - timestamp, serverUptime, ...outcome }
    checkHistory = [...checkHistory, check].slice(-KEPT_CHECKS)
  }

  usePolling(runHealthCheck, CHECK_INTERVAL_MS)

  return { issues, isChecking, lastCheck, getCheckHistory: () => checkHistory }
}
