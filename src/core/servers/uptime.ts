import { formatClock, formatMoment } from '../texts/dates'

/** How long a server has been up, and how it is told. Times are in ms since 1970. */

const MINUTE_S = 60
const HOUR_S = 60 * MINUTE_S
const DAY_S = 24 * HOUR_S

const upSeconds = (since: number, now: number) => Math.max(0, (now - since) / 1_000)

/** In the largest unit that fits, rounded. */
export function formatUptime(since: number, now: number): string {
  const seconds = upSeconds(since, now)
  const hours = seconds / HOUR_S
  if (seconds > DAY_S) return `${Math.round(seconds / DAY_S)} days`
  if (seconds > HOUR_S) return `${Math.round(hours)} hour${hours >= 2 ? 's' : ''}`
  if (seconds > MINUTE_S) return `${Math.round(seconds / MINUTE_S)} minutes`
  return `${Math.round(seconds)} seconds`
}

/** How long the text above stands: a server that is up for long costs one change an hour. */
export function uptimeTickMs(since: number | null, now: number): number {
  const seconds = since === null ? 0 : upSeconds(since, now)
  return 1_000 * (seconds >= HOUR_S ? HOUR_S : seconds >= MINUTE_S ? MINUTE_S : 1)
}

/** In local time; the day is only told of a start that lies 24 hours back or more. */
export function formatStartTime(since: number, now: number): string {
  return upSeconds(since, now) < DAY_S ? formatClock(since) : formatMoment(since)
}

/** The two largest units of a start-up that takes this many seconds on average. */
export function formatAverageStartup(average: unknown): string {
  const total = Math.round(Number(average ?? 0))
  if (!Number.isFinite(total) || total <= 0) return '—'
  const [hours, minutes, seconds] = [
    Math.floor(total / HOUR_S),
    Math.floor(total / MINUTE_S) % 60,
    total % MINUTE_S,
  ]
  const parts = hours
    ? [hours && `${hours}h`, minutes && `${minutes}m`]
    : [minutes && `${minutes}m`, seconds && `${seconds}s`]
  return parts.filter(Boolean).join(' ')
}
