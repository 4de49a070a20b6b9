import type { Component } from 'vue'
import { getLogStreamComponent } from '@/core/titles/titles'
import ServerLogStreamArmAReforger from './ServerLogStreamArmAReforger.vue'
import ServerLogStreamDayZ from './ServerLogStreamDayZ.vue'
import ServerLogStreamRust from './ServerLogStreamRust.vue'
import ServerLogStreamValheim from './ServerLogStreamValheim.vue'
import type { LogStreamProps } from './useLogStream'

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
