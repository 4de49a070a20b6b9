import { formatClock, formatMoment } from '../texts/dates'

/** How long a server has been up, and how it is told. Times are in ms since 1970. */

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const upSeconds = (since: number, now: number) => Math.max(0, (now - since) / 1_000)

/** In the largest unit that fits, rounded. */
export function formatUptime(since: number, now: number): string {
  const seconds = upSeconds(since, now)
  const hours = seconds / HOUR
  if (seconds > DAY) return `${Math.round(seconds / DAY)} days`
  if (seconds > HOUR) return `${Math.round(hours)} hour${hours >= 2 ? 's' : ''}`
  if (seconds > MINUTE) return `${Math.round(seconds / MINUTE)} minutes`
  return `${Math.round(seconds)} seconds`
}

/** How long the text above stands: a server that is up for long costs one change an hour. */
export function uptimeTickMs(since: number | null, now: number): number {
  const seconds = since === null ? 0 : upSeconds(since, now)
  return 1_000 * (seconds >= HOUR ? HOUR : seconds >= MINUTE ? MINUTE : 1)
}

/** In local time; the day is only told of a start that lies 24 hours back or more. */
export function formatStartTime(since: number, now: number): string {
  return upSeconds(since, now) < DAY ? formatClock(since) : formatMoment(since)
}

/** The two largest units of a start-up that takes this many seconds on average. */
export function formatAverageStartup(average: unknown): string {
  const total = Math.round(Number(average ?? 0))
  if (!Number.isFinite(total) || total <= 0) return '—'
  const [hours, minutes, seconds] = [
    Math.floor(total / HOUR),
    Math.floor(total / MINUTE) % 60,
    total % MINUTE,
  ]
  const parts = hours
    ? [hours && `${hours}h`, minutes && `${minutes}m`]
    : [minutes && `${minutes}m`, seconds && `${seconds}s`]
  return parts.filter(Boolean).join(' ')
}
