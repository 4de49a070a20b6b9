/** Which field a value gets. */
export type ValueKind = 'boolean' | 'number' | 'string' | 'string_boolean' | 'multiline'

export function detectKind(value: unknown): ValueKind {
  if (typeof value === 'boolean') return 'boolean'
  return typeof value === 'number' || typeof value === 'bigint' ? 'number' : 'string'
}

/** For games that write "True" and "False" as texts. */
export const detectTextKind = (value: unknown): ValueKind =>
  typeof value === 'string' && /^(true|false)$/i.test(value) ? 'string_boolean' : detectKind(value)

export const hasLines = (value: unknown) => typeof value === 'string' && /\n|\\n/.test(value)

/** The switched text in the spelling that the game's file has: "True" becomes "False", "TRUE" becomes "FALSE". */
export function preserveStringBoolean(on: boolean, previous: string): string {
  const text = String(on)
  if (previous === previous.toUpperCase() && previous) return text.toUpperCase()
  const isCapital = previous !== '' && previous[0] === previous[0]!.toUpperCase()
  return isCapital ? text[0]!.toUpperCase() + text.slice(1) : text
}
