import { currentLanguage } from './texts'

/** Milliseconds since 1970, or a date. */
type Moment = Date | number

const styles = {
  day: dateWriter({ dateStyle: 'medium' }),
  seconds: dateWriter({ hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' }),
  minutes: dateWriter({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
}

/** Writes moments in a format of its own, in the operator's language and time as they are by then. */
export function dateWriter(format: Intl.DateTimeFormatOptions): (moment: Moment) => string {
  // Making one takes longer than writing a hundred dates with it, and it keeps the time zone in which it was made.
  let writer: Intl.DateTimeFormat
  let madeFor = ''
  return moment => {
    const wanted = `${currentLanguage.value} ${distancesFromUtc()}`
    if (wanted !== madeFor) writer = new Intl.DateTimeFormat(currentLanguage.value, format)
    madeFor = wanted
    return writer.format(moment)
  }
}

/** In winter and in summer: two zones can be as far from UTC today and not in half a year. */
const distancesFromUtc = () => [0, 6].map(month => new Date(2026, month).getTimezoneOffset())

const isMoment = (moment: Moment) => !Number.isNaN(new Date(Number(moment)).getTime())

const write = (moment: Moment, style: keyof typeof styles) => (isMoment(moment) ? styles[style](moment) : '—')

/**
 * Every date on screen is written here, in the operator's language and time. Such as "Dec 31, 2026".
 */
export const formatDay = (moment: Moment) => write(moment, 'day')

/** Such as "04:00:09". */
export const formatClock = (moment: Moment, smallest: 'seconds' | 'minutes' = 'seconds') =>
  write(moment, smallest)

/** Such as "Dec 31, 2026 04:00:09". */
export const formatMoment = (moment: Moment, smallest: 'seconds' | 'minutes' = 'seconds') =>
  isMoment(moment) ? `${formatDay(moment)} ${formatClock(moment, smallest)}` : '—'

/** What was chosen as YYYY-MM-DDTHH:MM, with its own digits: an hour that the clocks skip in spring is no moment. */
export const formatChosen = (time: string) => `${formatDay(new Date(time))} ${time.slice(11, 16)}`
