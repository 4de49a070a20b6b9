import { parseExactJson, writeExactJson } from '@/core/exactNumbers'

/** What an event carries, indented if it is an object or the JSON text of one. */
export function formatDetails(details: unknown): string {
  if (details === undefined || details === null || details === '') return '{}'
  try {
    return writeExactJson(typeof details === 'string' ? parseExactJson(details) : details, '  ')
  } catch {
    return String(details)
  }
}

const tones: Record<string, string> = {
  INFO: 'tone-info',
  WARNING: 'tone-warn',
  ERROR: 'tone-bad',
  CRITICAL: 'tone-bad !font-extrabold',
}
export const levelBadgeClass = (level: unknown) => tones[String(level).toUpperCase()] ?? ''
