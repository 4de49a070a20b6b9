import type { ArgumentValue } from './crashReport'
import { trimEndWhile } from './dumpText'

/** The command line that the server was started with, as one clean line. */
export function findCommandLine(text: string, lines: string[]): string | null {
  const found =
    /\bCommand\s*line[:=\s]+([^:=\s][^\n]*)/i.exec(text)?.[1] ??
    findLaunch(text) ??
    lines.find(line => /\bDayZServer_x64\.exe\b/i.test(line) && /(?:^|\s)-[a-z]/i.test(line)) ??
    ''
  const oneLine = found.replace(/\s+/g, ' ')
  return trimEndWhile(oneLine, character => !/[\x20-\x7E]/.test(character)).trim() || null
}

/**
 * The server's executable with its arguments, which may go on over the next lines. One that stands with its drive is
 * preferred. Looks back from the executable, since a dump can hold lines of many megabytes.
 */
function findLaunch(text: string): string | undefined {
  let first: string | undefined
  for (const launch of text.matchAll(/DayZServer_x64\.exe("?)(?:\s+-[^\n]*)+/gi)) {
    const quoted = launch[1] !== ''
    const lineStart = text.lastIndexOf('\n', launch.index) + 1
    const line = text.slice(lineStart, launch.index)
    const quote = line.lastIndexOf('"')
    const folder = line.slice(quote + 1)

    const drive = folder.search(/[a-z]:\\/i)
    if (drive >= 0 && !quoted) return folder.slice(drive) + launch[0]
    first ??= line.slice(Math.max(quote, 0)) + launch[0]
  }
  return first
}

export function readCommandLine(raw: string) {
  const pieces = splitCommandLine(raw)
  const args: [string, ArgumentValue][] = []
  const flags: string[] = []

  for (const piece of pieces.filter(piece => piece.startsWith('-'))) {
    const option = withoutSemicolons(piece).slice(1)
    const equals = option.indexOf('=')
    if (equals < 0) flags.push(option)
    else args.push([option.slice(0, equals).trim(), coerceArgumentValue(option.slice(equals + 1).trim())])
  }

  return {
    raw,
    executable: pieces.map(withoutQuotes).find(piece => /DayZServer_x64\.exe$/i.test(piece)) ?? null,
    args: Object.fromEntries(args),
    flags,
  }
}

/** Cuts at white space outside of quotes. The quotes stay, and a backslash is part of a path. */
export function splitCommandLine(commandLine: string): string[] {
  const pieces: string[] = []
  let piece = ''
  let openQuote = ''
  for (const character of commandLine) {
    if (openQuote === '' && /\s/.test(character)) {
      pieces.push(piece)
      piece = ''
      continue
    }
    if (openQuote === character) openQuote = ''
    else if (openQuote === '' && /["']/.test(character)) openQuote = character
    piece += character
  }
  return [...pieces, piece].map(part => part.trim()).filter(part => part !== '')
}

export function coerceArgumentValue(text: string): ArgumentValue {
  const value = withoutQuotes(withoutSemicolons(text))
  // Steam ids are too long for a number and would change.
  if (/^-?\d+$/.test(value) && Number.isSafeInteger(Number(value))) return Number(value)
  if (/^(?:true|false)$/i.test(value)) return value.toLowerCase() === 'true'
  if (!value.includes(';')) return value
  return value
    .split(';')
    .map(part => part.trim())
    .filter(part => part !== '')
}

const withoutSemicolons = (text: string) => trimEndWhile(text, character => character === ';')
const withoutQuotes = (text: string) => text.replace(/^["']/, '').replace(/["']$/, '')
