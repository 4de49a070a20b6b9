import { parseExactJson } from './exactNumbers'

/** What a JSON text says, its long integers digit for digit; undefined for any other text. */
export function parseJson(text: string): unknown {
  try {
    return parseExactJson(text)
  } catch {
    return undefined
  }
}
