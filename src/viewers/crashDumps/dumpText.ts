/** Fewer readable stretches than this are a text, not memory, and need no list of their own. */
const FEW_RUNS = 20

/** Makes text of a dump's bytes (one character each): what can't be read becomes blanks and line ends. */
export function normalizeDumpText(dump: string): string {
  const text = dump
    .replaceAll('\0', '\n')
    .replace(/[^\t\n\r\x20-\x7E\u00A0-\uFFFF]/g, ' ')
    .replace(/[ \t]{2,}/g, ' ')
    .replaceAll('\r\n', '\n')
    .replaceAll('\r', '\n')

  const readableRuns = text.match(/[\x20-\x7E]{4,}/g) ?? []
  return readableRuns.length > FEW_RUNS ? `${text}\n${readableRuns.join('\n')}` : text
}

/** A regular expression would take very long for a run of such characters that isn't at the end. */
export function trimEndWhile(text: string, isUnwanted: (character: string) => boolean): string {
  let end = text.length
  while (end > 0 && isUnwanted(text[end - 1]!)) end--
  return text.slice(0, end)
}

/** Removes, depth first and in place, what holds nothing. Numbers, booleans and empty texts of lists stay. */
export function pruneEmptyValues<T>(value: T): T {
  if (Array.isArray(value)) {
    const kept = value.filter(element => element === '' || !isEmpty(pruneEmptyValues(element)))
    value.splice(0, value.length, ...kept)
  } else if (typeof value === 'object' && value !== null) {
    for (const [key, entry] of Object.entries(value)) {
      if (isEmpty(pruneEmptyValues(entry))) delete (value as Record<string, unknown>)[key]
    }
  }
  return value
}

function isEmpty(value: unknown): boolean {
  if (value === null || value === undefined || value === '') return true
  return typeof value === 'object' && Object.keys(value).length === 0
}
