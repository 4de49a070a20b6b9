import { isPlainObject } from '@/core/values/isPlainObject'
import { escapeLineBreaks } from '../configValues'

/** The lines of an entry as text: its own, those of all that lies in it, and an empty one for each form below. */
export function entryLines(
  key: string | number,
  value: unknown,
  { hasForms, isPrivate }: { hasForms: boolean; isPrivate: (key: string | number, text: string) => boolean },
): string[] {
  if (!Array.isArray(value) && !isPlainObject(value)) {
    const text = escapeLineBreaks(String(value ?? ''))
    return [`${key}: ${isPrivate(key, text) ? '' : text}`]
  }
  const inside = Object.entries(value).flatMap(([name, child]) =>
    entryLines(Array.isArray(value) ? Number(name) : name, child, { hasForms, isPrivate }),
  )
  return [`${key}:`, ...inside, ...(hasForms ? [''] : [])]
}
