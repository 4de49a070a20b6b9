import { format, isValid } from 'date-fns'

/** What the fields of a schedule edit. */
export interface ScheduleFormState {
  isRecurring: boolean
  /** YYYY-MM-DDTHH:MM by the operator's clock, or empty. */
  oneTimeSchedule: string
  cronPreset: 'daily' | 'weekly' | 'monthly' | 'custom'
  cronTime: { hour: number; minute: number }
  /** As cron counts them: 0 is Sunday. */
  cronDaysOfWeek: number[]
  cronDayOfMonth: number
  cronCustom: string
}

export const newSchedule = (): ScheduleFormState => ({
  isRecurring: false,
  oneTimeSchedule: '',
  cronPreset: 'daily',
  cronTime: { hour: 4, minute: 0 },
  cronDaysOfWeek: [0],
  cronDayOfMonth: 1,
  cronCustom: '',
})

/** YYYY-MM-DDTHH:MM by the operator's clock; empty for no date. */
export const formatLocalDateTime = (date: Date | undefined) =>
  date && isValid(date) ? format(date, "yyyy-MM-dd'T'HH:mm") : ''

const ONE_TIME = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d)(?::\d\d(?:\.\d+)?)?$/
const isCron = (text: string) => /^(?:\S+\s+){5}\S/.test(text)

/** Brings a stored date into the form that agents take; what is none stays as it is. */
export function normalizeOneTimeSchedule(schedule: string): string {
  const text = schedule.trim()
  const [, day, time] = ONE_TIME.exec(text) ?? []
  if (day) return `${day}T${time}`
  return (!isCron(text) && formatLocalDateTime(new Date(text))) || text
}

const between = (min: number, value: number, max: number) => Math.min(max, Math.max(min, value))

/** Monday: a weekly schedule for which no day was chosen runs then. */
export const DEFAULT_DAY = 1

/** Six fields: seconds, minutes, hours, day of month, month, day of week. Empty when nothing was typed. */
export function buildCronSchedule(state: Omit<ScheduleFormState, 'isRecurring' | 'oneTimeSchedule'>): string {
  const { cronPreset, cronTime, cronDaysOfWeek, cronDayOfMonth, cronCustom } = state
  if (cronPreset === 'custom') return cronCustom.trim()
  const time = `0 ${between(0, cronTime.minute, 59)} ${between(0, cronTime.hour, 23)}`
  if (cronPreset === 'daily') return `${time} * * *`
  if (cronPreset === 'monthly') return `${time} ${between(1, cronDayOfMonth, 31)} * *`
  const days = [...new Set(cronDaysOfWeek)].sort((one, other) => one - other)
  return `${time} * * ${days.join(',') || DEFAULT_DAY}`
}

/**
 * Reads a stored schedule back. It is a preset only if the preset says the very same; all else stays in the operator's
 * own words.
 */
export function parseScheduleString(schedule: string, isRecurring: boolean): ScheduleFormState {
  const text = schedule.trim()
  if (!isRecurring && !isCron(text)) {
    return { ...newSchedule(), oneTimeSchedule: text && normalizeOneTimeSchedule(text) }
  }
  const fields = text.split(/\s+/)
  const [, minute, hour, dayOfMonth, , daysOfWeek = ''] = fields
  const read = {
    ...newSchedule(),
    isRecurring: true,
    cronTime: { hour: Number(hour), minute: Number(minute) },
  }
  const candidates: ScheduleFormState[] = [
    { ...read, cronPreset: 'daily' },
    { ...read, cronPreset: 'weekly', cronDaysOfWeek: daysOfWeek.split(',').map(Number) },
    { ...read, cronPreset: 'monthly', cronDayOfMonth: Number(dayOfMonth) },
  ]
  const custom = { ...newSchedule(), isRecurring: true, cronPreset: 'custom', cronCustom: text } as const
  // Cron also takes 7 for Sunday, for which the form has no day to tick.
  const isShown = ({ cronDaysOfWeek }: ScheduleFormState) => cronDaysOfWeek.every(day => day <= 6)
  return (
    candidates.find(candidate => isShown(candidate) && buildCronSchedule(candidate) === fields.join(' ')) ??
    custom
  )
}

/** The text that a form stands for. */
export const buildSchedule = (state: ScheduleFormState) =>
  state.isRecurring ? buildCronSchedule(state) : state.oneTimeSchedule
