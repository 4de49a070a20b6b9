import type { ServerRecord } from '../protocol/servers'

const WARNINGS: Record<string, 'update_game' | 'update_mod'> = {
  internal_initiate_server_update: 'update_game',
  internal_initiate_server_update_mod: 'update_mod',
}

interface UpdateSchedule {
  /** How long players are warned. */
  seconds: number
  /** In seconds since 1970, if the agent says it. */
  startedAt?: number
}

/** The agent takes a running server down to update its game or mods. */
export function isUpdateShutdown({ state, internal_state }: ServerRecord) {
  return (
    state === 'server.running' && internal_state?.busy === true && (internal_state.action ?? '') in WARNINGS
  )
}

/** When the server goes down for its update. None if nobody is warned. */
export function updateSchedule(record: ServerRecord): UpdateSchedule | undefined {
  if (!isUpdateShutdown(record)) return undefined
  const warning = WARNINGS[record.internal_state!.action!]!
  const seconds = Number(record.game?.notifications?.[warning]?.timer)
  if (!(seconds > 0)) return undefined

  const stops = (record.relevant_lrts ?? []).filter(
    task => task.task_type === 'server_stop' && task.completed !== true,
  )
  const warned = stops.find(task => task.notifications)
  if (stops.length > 0 && !warned) return undefined
  const startedAt = Number(warned?.start_time)
  return startedAt > 0 ? { seconds, startedAt } : { seconds }
}

/** When the warning ends. Moments are in ms since 1970; the agent's clock may be ahead of the one that first saw it. */
export const updateEnd = ({ seconds, startedAt = Infinity }: UpdateSchedule, seenAt: number) =>
  (Math.min(startedAt, Math.floor(seenAt / 1000)) + seconds) * 1000
