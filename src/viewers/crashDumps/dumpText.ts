/** Fewer readable stretches than this are a text, not memory, and need no list of their own. */
const FEW_RUNS = 20

const TAB = 0x09
const LINE_FEED = 0x0a
const CARRIAGE_RETURN = 0x0d
const BLANK = 0x20

/**
 * Makes text of a dump's bytes (one character each): what can't be read becomes blanks and line ends. Goes over the
 * characters one by one, since replacing millions of them in a text takes ten times as long.
 */
export function normalizeDumpText(dump: string): string {
  const codes = new Uint16Array(dump.length)
  let length = 0
  let afterReturn = false

  for (let index = 0; index < dump.length; index++) {
    const code = readableCode(dump.charCodeAt(index))
    const isSecondHalfOfLineEnd = afterReturn && code === LINE_FEED
    afterReturn = code === CARRIAGE_RETURN
    if (isSecondHalfOfLineEnd) continue

    if (isGap(code) && length > 0 && isGap(codes[length - 1]!)) codes[length - 1] = BLANK
    else codes[length++] = afterReturn ? LINE_FEED : code
  }
  const text = new TextDecoder('utf-16le', { ignoreBOM: true }).decode(codes.subarray(0, length))

  const readableRuns = text.match(/[\x20-\x7E]{4}[\x20-\x7E]*/g) ?? []
  return readableRuns.length > FEW_RUNS ? `${text}\n${readableRuns.join('\n')}` : text
}

const isGap = (code: number) => code === BLANK || code === TAB

function readableCode(code: number): number {
  if (code === 0) return LINE_FEED
  const isReadable = (code >= BLANK && code <= 0x7e) || code >= 0xa0
  return isReadable || code === TAB || code === LINE_FEED || code === CARRIAGE_RETURN ? code : BLANK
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
    let kept = 0
    for (const element of value)
      if (element === '' || !isEmpty(pruneEmptyValues(element))) value[kept++] = element
    value.length = kept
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
