import { currentLanguage } from '@/core/texts/texts'

/** When and how the agent wipes a server. */
export interface StorageWipe {
  enabled?: boolean
  /**
   * With `cron` six fields, seconds first. Else one local date and time, such as "2026-01-05T04:00", in the zone of
   * the machine on which the manager runs. Empty when nothing is chosen.
   */
  schedule?: string
  cron?: boolean
  dayz?: { flag?: string }
  rust?: { flag?: string; fixed_seed?: number; seed_update?: boolean }
  preprocessing?: { stop_server?: boolean; create_backup?: boolean }
  postprocessing?: { start_server?: boolean; disable_after_wipe?: boolean }
}

const IS_CRON = /^\S+(\s+\S+){5,}/
const LOCAL_TIME = /^(\d{4}-\d{2}-\d{2})[T ](\d{2}:\d{2})(:\d{2}(\.\d+)?)?$/

/** Brings the date of a one-time wipe into the form that agents take. */
export function normalizeWipeSchedule(wipe: StorageWipe) {
  if (wipe.cron === false && wipe.schedule) wipe.schedule = localTimeOf(wipe.schedule)
}

export function localTimeOf(schedule: string): string {
  const text = schedule.trim()
  if (IS_CRON.test(text)) return text
  const [, day, time] = LOCAL_TIME.exec(text) ?? []
  if (day) return `${day}T${time}`
  const date = new Date(text)
  return Number.isNaN(date.getTime()) ? text : writeLocalTime(date)
}

function writeLocalTime(date: Date) {
  const two = (number: number) => String(number).padStart(2, '0')
  const day = [String(date.getFullYear()).padStart(4, '0'), two(date.getMonth() + 1), two(date.getDate())]
  return `${day.join('-')}T${two(date.getHours())}:${two(date.getMinutes())}`
}

/** The schedule as an operator reads it: a cron expression as it is, a date in words. */
export function describeWipeSchedule(schedule: unknown): string {
  if (typeof schedule !== 'string' || !schedule) return '—'
  const text = schedule.trim()
  const [, day, time, , fraction] = LOCAL_TIME.exec(text) ?? []
  const date = day && !fraction && text[10] === 'T' ? new Date(`${day}T${time}`) : undefined
  if (!date || Number.isNaN(date.getTime())) return text
  return date.toLocaleString(currentLanguage.value, {
    ...({ year: 'numeric', month: 'long', day: 'numeric' } as const),
    ...({ hour: '2-digit', minute: '2-digit', hour12: false } as const),
  })
}

/** Both a wipe on demand and one by schedule need these settings. */
export const isWipeReady = (wipe: StorageWipe | undefined) =>
  wipe?.enabled === true && typeof wipe.schedule === 'string' && wipe.schedule.trim() !== ''
