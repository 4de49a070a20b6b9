import { currentLanguage } from './texts'

/** Milliseconds since 1970, or a date. */
type Moment = Date | number

const styles = {
  day: { dateStyle: 'medium' },
  seconds: { hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' },
  minutes: { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>

// Making one takes longer than writing a hundred dates with it.
const writers = new Map<string, Intl.DateTimeFormat>()

function write(moment: Moment, style: keyof typeof styles): string {
  if (Number.isNaN(Number(moment))) return '—'
  const name = `${currentLanguage.value} ${style}`
  let writer = writers.get(name)
  if (!writer) writers.set(name, (writer = new Intl.DateTimeFormat(currentLanguage.value, styles[style])))
  return writer.format(moment)
}

/**
 * Every date on screen is written here, in the operator's language and time. Such as "Dec 31, 2026".
 */
export const formatDay = (moment: Moment) => write(moment, 'day')

/** Such as "04:00:09". */
export const formatClock = (moment: Moment, smallest: 'seconds' | 'minutes' = 'seconds') =>
  write(moment, smallest)

/** Such as "Dec 31, 2026 04:00:09". */
export const formatMoment = (moment: Moment, smallest: 'seconds' | 'minutes' = 'seconds') =>
  Number.isNaN(Number(moment)) ? '—' : `${formatDay(moment)} ${formatClock(moment, smallest)}`
