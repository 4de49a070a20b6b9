import type { TextKey } from '@/core/texts/keys'
import type { PowerOutcome } from '@/core/power/powerRuns'

export type CardAct = 'start' | 'stop' | 'restart' | 'kill'

/** The two dashboards tell the same outcomes in words of their own. */
export type Dashboard = 'servers' | 'control_center'

const done = { start: 'started', stop: 'stopped', restart: 'restarted', kill: 'killed' } as const

/** How an operation ended; nothing for one that the operator cancelled or ended by a kill. */
export function outcomeText(dashboard: Dashboard, act: CardAct, outcome: PowerOutcome): TextKey | undefined {
  if (outcome.status === 'cancelled' || outcome.status === 'killed') return undefined
  if (outcome.status === 'called off') return 'ServerViewBase.notifications.shutdownCancelled'
  if (outcome.status === 'ok') {
    return dashboard === 'servers'
      ? `servers.notifications.${done[act]}`
      : `control_center.notifications.server_${done[act]}`
  }
  const isAway = outcome.error === 'unsent'
  if (dashboard === 'control_center') {
    return `control_center.notifications.server_${act}_${isAway ? 'error' : 'failed'}`
  }
  // Of a restart it is told which half didn't work.
  return `servers.notifications.${isAway ? 'error' : 'failed'}_${act === 'restart' && !isAway ? outcome.step : act}`
}
