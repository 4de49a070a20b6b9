import type { ServerRecord } from '@/core/protocol/servers'

export interface StatusAlertProps {
  /** The agent's label. */
  agent: string
  /** The server's id. */
  server: string
  serverData: ServerRecord
  /** Also shows how the checks work. */
  debugMode?: boolean
}
