import { parseIso8601 } from '@/core/values/timestamps'

export const isNonBlank = (value: unknown) => value != null && String(value).trim() !== ''

/** Whether a mod's entry in a workshop catalogue says anything about versions. */
export function hasWorkshopMeta(entry: unknown): boolean {
  if (typeof entry !== 'object' || entry === null) return false
  const { v, updated } = entry as { v?: unknown; updated?: unknown }
  return isNonBlank(v) || isNonBlank(updated)
}

/** In local time, such as "1.5.2024 09:05"; empty for what is no time. */
export function formatWorkshopTime(value: unknown): string {
  const time = isNonBlank(value) ? parseIso8601(String(value)) : null
  if (time === null) return ''
  const date = new Date(time)
  const clock = [date.getHours(), date.getMinutes()].map(part => String(part).padStart(2, '0'))
  return `${date.getDate()}.${date.getMonth() + 1}.${date.getFullYear()} ${clock.join(':')}`
}
