import { parseExactJson, writeExactJson } from '../values/exactNumbers'
import { maskSecrets } from '../access/secrets'

/** What an event carries, without its secrets: indented if it is an object or the JSON text of one. */
export function formatEventDetails(details: unknown): string {
  if (details === undefined || details === null || details === '') return '{}'
  try {
    return writeExactJson(maskSecrets(typeof details === 'string' ? parseExactJson(details) : details), '  ')
  } catch {
    return String(details)
  }
}
