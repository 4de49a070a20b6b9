import type { AgentConnection } from '@/core/connections/registry'
import { writeExactJson } from '@/core/values/exactNumbers'
import type { ServerId, ServerRecord } from '@/core/protocol/servers'
import { maskSecretsToSend } from '@/core/access/secrets'
import type { ConsoleLine } from '../widgets/consoleLine'

export interface IssueForm {
  type: 'bug' | 'feature' | 'improvement'
  title: string
  description: string
  contactEmail: string
  /** Asked for bugs only. */
  reproducible: 'yes' | 'sometimes' | 'no'
  /** A server's id; empty for none. */
  selectedServer: ServerId
}

export const emptyIssue = (): IssueForm => ({
  type: 'bug',
  title: '',
  description: '',
  contactEmail: '',
  reproducible: 'yes',
  selectedServer: '',
})

const LOG_LINES = 50

export function isIssueComplete({ title, description, contactEmail }: IssueForm) {
  const email = contactEmail.trim()
  return (
    title.trim() !== '' &&
    description.trim().length > 10 &&
    (!email || /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email))
  )
}

interface Circumstances {
  /** ISO 8601. */
  timestamp: string
  managerVersion: string
  connection?: AgentConnection
  server?: ServerRecord
  consoleLines?: readonly ConsoleLine[]
}

/** The report as the feedback service takes it: the operator's words, then the facts. */
export function writeIssueReport(form: IssueForm, circumstances: Circumstances) {
  const metadata = writeExactJson(maskSecretsToSend(describe(form, circumstances)), '\t')
  return {
    type: form.type,
    summary: form.title,
    text: `${form.description}\n\n${'-'.repeat(54)}\nMetadata:\n${metadata}`,
  }
}

function describe(
  form: IssueForm,
  { timestamp, managerVersion, connection, server, consoleLines }: Circumstances,
) {
  const recentLogs = recentConsoleLines(consoleLines)
  return {
    report: {
      timestamp,
      managerVersion,
      contactEmail: form.contactEmail.trim() || null,
      reproducible: form.type === 'bug' ? form.reproducible : undefined,
    },
    agent: {
      version: connection?.systemInfo?.agent?.version ?? 'unknown',
      host: connection?.hostname ?? 'unknown',
      ip_addr: connection?.ip_addr ?? 'unknown',
      port: connection?.port ?? 'unknown',
      username: connection?.username || 'unknown',
      installationId: connection?.systemInfo?.agent?.identity ?? 'unknown',
    },
    server: { id: form.selectedServer || 'unknown', details: server ?? null },
    console: { recentLogs, logCount: recentLogs.length },
  }
}

/** What the agent printed last, or why there is nothing. */
export function recentConsoleLines(lines?: readonly ConsoleLine[]): string[] {
  if (!lines?.length) return ['Console logs not accessible - sidebar component or logs not found']
  const recent = lines
    .filter(({ channel, logLevel }) => channel === 'stdout' && logLevel?.toLowerCase() !== 'debug')
    .slice(-LOG_LINES)
    .map(({ message }) => message)
    .filter(message => message.trim())
  return recent.length ? recent : ['No recent console logs available']
}
