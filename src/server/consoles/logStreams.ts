import type { Component } from 'vue'
import type { ServerRecord } from '@/core/protocol/servers'
import { getLogStreamComponent } from '@/core/titles/titles'
import ServerLogStreamArmAReforger from './ServerLogStreamArmAReforger.vue'
import ServerLogStreamDayZ from './ServerLogStreamDayZ.vue'
import ServerLogStreamRust from './ServerLogStreamRust.vue'
import ServerLogStreamValheim from './ServerLogStreamValheim.vue'

/** What every console that reads a log file is told. */
export interface LogStreamProps {
  /** The agent's label. */
  agent: string
  /** The server's id. */
  server: string
  serverData: ServerRecord
  /** It stands in one panel with the live console, and has no frame of its own. */
  embedded?: boolean
  /** Only told when embedded: it is the one that shows. The other one is hidden, not removed. */
  active?: boolean
}

const logStreams: Record<NonNullable<ReturnType<typeof getLogStreamComponent>>, Component<LogStreamProps>> = {
  dayz: ServerLogStreamDayZ,
  rust: ServerLogStreamRust,
  arma_reforger: ServerLogStreamArmAReforger,
  valheim: ServerLogStreamValheim,
}

/** The console for the log files of a game, by the key of its title; most games have none. */
export function findLogStream(title?: string): Component<LogStreamProps> | undefined {
  const kind = getLogStreamComponent(title)
  return kind ? logStreams[kind] : undefined
}
