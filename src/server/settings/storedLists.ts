import { writeExactJson } from '@/core/values/exactNumbers'
import { parseJson } from '@/core/values/parseJson'

/** Lists that older agents and managers have stored as text. */

/** A text that is no JSON counts as the one path, unless it is the remains of a list. */
export function normalizeBackupPathList(stored: unknown): string[] {
  if (Array.isArray(stored)) return stored
  if (stored === undefined || stored === null || stored === '') return []
  const text = String(stored)
  const parsed = typeof stored === 'string' ? parseJson(text) : stored
  if (Array.isArray(parsed)) return parsed
  if (parsed !== undefined) return [typeof parsed === 'object' ? writeExactJson(parsed) : String(parsed)]
  return text.length > 1 && !text.includes('","') ? [text] : []
}

export function readPatternList(stored: unknown): string[] {
  if (Array.isArray(stored)) return stored
  if (typeof stored !== 'string') return []
  const parsed = parseJson(stored)
  return parsed === undefined ? [stored] : Array.isArray(parsed) ? parsed : []
}
