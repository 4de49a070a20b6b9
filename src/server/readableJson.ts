import { writeExactJson } from '@/core/values/exactNumbers'
import { maskSecrets } from '@/core/access/secrets'

/** Any answer as a person reads it, without its secrets. */
export function readableJson(value: unknown): string {
  const shown = maskSecrets(value)
  try {
    return writeExactJson(shown, '  ')
  } catch {
    return String(shown)
  }
}
