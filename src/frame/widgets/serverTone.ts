import type { ServerState } from '@/core/protocol/servers'

const tones: Partial<Record<ServerState, string>> = {
  'server.created': 'tone-info',
  'server.updating': 'tone-info',
  'server.start': 'tone-info',
  'server.stopped': 'tone-warn',
  'server.running': 'tone-ok',
  'server.crashed': 'tone-crash',
  'server.exited': 'tone-crash',
  'server.removed': 'tone-bad',
}

/** The tone in which sidebar, cards and title show what a server does. */
export const serverTone = (state?: ServerState) => (state && tones[state]) || 'tone-other'
