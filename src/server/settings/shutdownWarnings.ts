import type { ShutdownWarning } from '@/core/protocol/servers'

export interface TimelineStep {
  kind: 'start' | 'lock' | 'kick' | 'stop'
  /** Seconds from the first warning on; the start has none. */
  time?: number
  /** Seconds that are left before the stop. Below 0 the step never comes. */
  left?: number
}

/** What happens to the players between the first warning and the stop, in its order. */
export function notificationTimelineSteps({ timer, kick, lock }: ShutdownWarning): TimelineStep[] {
  const stop = seconds(timer)
  const steps: TimelineStep[] = []
  if (lock?.engage) steps.push({ kind: 'lock', time: seconds(lock.timer), left: stop - seconds(lock.timer) })
  if (kick?.engage) steps.push({ kind: 'kick', time: seconds(kick.timer), left: stop - seconds(kick.timer) })
  steps.push({ kind: 'stop', time: stop })
  return [{ kind: 'start' }, ...steps.sort((one, other) => one.time! - other.time!)]
}

const seconds = (value: unknown) => Math.max(0, Number(value) || 0)

export const newShutdownWarning = (): ShutdownWarning => ({
  enabled: true,
  interval: 5,
  timer: 120,
  message: 'Server is restarting in {{countdown}} seconds',
  kick: { engage: false, timer: 60, message: 'Server is stopping' },
  lock: { engage: false, timer: 60 },
})
