/**
 * Writes `replacement` over the text from `index` on. Agents put a blank between date and time; a "T" over it makes
 * the ISO form.
 */
export const replaceAt = (text: string, index: number, replacement: string) =>
  text.slice(0, index) + replacement + text.slice(index + replacement.length)

const MOMENT = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)(?::(\d*)(\.\d+)?)?(?:([+-])(\d\d):?(\d\d))?/

/**
 * A moment as agents write it, in milliseconds since 1970: ISO 8601, or with blanks and a zone word, such as
 * "2024-05-01 10:00:00 +0000 UTC". Without an offset it counts as UTC. Null when it is none.
 */
export function parseIso8601(text: unknown): number | null {
  if (typeof text !== 'string') return null
  const plain = text
    .trim()
    .replace(/\s(UTC|GMT)$/i, '')
    .replace(/^(\d{4}-\d\d-\d\d)\s+/, '$1T')
    .replace(/\s+/g, '')
  const match = MOMENT.exec(plain)
  if (!match) return null

  const [year, month, day, hour, minute, second] = match.slice(1, 7).map(Number) as number[]
  const date = new Date(0)
  date.setUTCFullYear(year!, month! - 1, day)
  date.setUTCHours(hour!, minute, second || 0, Math.trunc(Number(match[7] ?? 0) * 1000))
  const offsetMinutes = Number(match[9] ?? 0) * 60 + Number(match[10] ?? 0)
  return date.getTime() - (match[8] === '-' ? -1 : 1) * offsetMinutes * 60_000
}
