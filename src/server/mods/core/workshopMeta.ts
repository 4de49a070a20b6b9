import { formatMoment } from '@/core/texts/dates'
import { parseIso8601 } from '@/core/values/timestamps'

export const isNonBlank = (value: unknown) => value != null && String(value).trim() !== ''

/** Whether a mod's entry in a workshop catalogue says anything about versions. */
export function hasWorkshopMeta(entry: unknown): boolean {
  if (typeof entry !== 'object' || entry === null) return false
  const { v, updated } = entry as { v?: unknown; updated?: unknown }
  return isNonBlank(v) || isNonBlank(updated)
}

/** Empty for what is no time. */
export function formatWorkshopTime(value: unknown): string {
  const time = isNonBlank(value) ? parseIso8601(String(value)) : null
  return time === null ? '' : formatMoment(time, 'minutes')
}
