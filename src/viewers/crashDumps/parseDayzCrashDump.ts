/*
 * Turns the bytes of a crash dump into a structured report. The text is normalized once and cut
 * into trimmed lines; each finder then searches the text, the lines or both, independently of the
 * others. Finders try their patterns from the most specific to the vaguest and leave a field
 * undefined or null when nothing fits. A last pass prunes those gaps, so the finders needn't avoid
 * them.
 */
import { findCommandLine, readCommandLine } from './crashCommandLine'
import type { CrashConfigError, CrashDumpReport, CrashLogLine, LogSeverity } from './crashReport'
import { normalizeDumpText, pruneEmptyValues, trimEndWhile } from './dumpText'

const SERVER = 'DayZServer_x64.exe'

/** The status codes of Windows that a game server ends with. */
const EXCEPTION_NAMES: Record<string, string> = {
  '0x80000003': 'STATUS_BREAKPOINT',
  '0xc0000005': 'STATUS_ACCESS_VIOLATION',
  '0xc0000409': 'STATUS_STACK_BUFFER_OVERRUN',
  '0xc000001d': 'STATUS_ILLEGAL_INSTRUCTION',
  '0xc0000094': 'STATUS_INTEGER_DIVIDE_BY_ZERO',
  '0xc00000fd': 'STATUS_STACK_OVERFLOW',
}

/**
 * The limits apply after duplicates are gone, so repeated lines don't use up the room.
 */
const MAX_EXCEPTION_LINES = 30
const MAX_PATHS = 100
const MAX_MODULES = 200
const MAX_IMPORTANT_LINES = 100

/**
 * Takes an optional name after a slash: `Thread: 812 / main` gives 812 and `main`. These shared
 * patterns have no `g` flag, since `test` and `exec` would then remember a position between calls.
 */
const THREAD = /\bThread[:=\s]+(\d+)(?:\s*\/\s*([\w.-]+))?/i
const EXCEPTION_LINE =
  /\b(?:exception|breakpoint|int3|0x80000003)\b|\bSTATUS_|\bDayZServer_x64\.exe\+[0-9a-fx]+\b/i
const IMPORTANT_LINE =
  /\bFile.* line \d+:|\bConfig:|\bSTATUS_|\b(?:Exception|0x80000003|DayZServer_x64\.exe|Command\s*line|Localization not present|error|fatal|crash|breakpoint)\b/i

/**
 * Reads what can be read out of the dump of a crashed DayZ server.
 * @param contents one character for each byte of the file
 */
export function parseDayzCrashDump(contents: string | null | undefined): CrashDumpReport {
  const input = String(contents ?? '')
  // May be longer than the input, as the readable runs can be appended once more; hence the two
  // lengths in the metadata.
  const text = normalizeDumpText(input)
  const lines = text
    .split('\n')
    .map(line => line.trim())
    .filter(line => line !== '')
  const commandLine = findCommandLine(text, lines)

  const report = {
    metadata: {
      parser: 'dayz-crash-dump-parser',
      parsedAt: new Date().toISOString(),
      inputLength: input.length,
      normalizedLength: text.length,
    },
    process: findProcess(text, lines),
    dump: findDump(input, text, lines),
    exception: findException(text, lines),
    commandLine: commandLine && readCommandLine(commandLine),
    ...readLogLines(lines),
    paths: findPaths(text),
    modules: distinct(captures(text, /(?<![\w.-])[.-]*(\w[\w.-]*\.(?:exe|dll))\b/gi), MAX_MODULES),
    rawMatches: {
      importantLines: distinct(
        lines.filter(line => IMPORTANT_LINE.test(line)),
        MAX_IMPORTANT_LINES,
      ),
    },
  }
  // Works in place, also on log entries that two lists share. Numbers survive, so a length of 0
  // stays in the report.
  return pruneEmptyValues(report) as CrashDumpReport
}

function findProcess(text: string, lines: string[]) {
  // Only lines that name the server are searched: looking for its drive in all of a dump would take minutes.
  const serverLines = lines.filter(line => /DayZServer_x64\.exe/i.test(line))
  // Gives the first hit in line order. Backslash paths are tried on all server lines before any
  // path with slashes.
  const pathIn = (pattern: RegExp) => serverLines.map(line => pattern.exec(line)?.[0]).find(Boolean)
  const path =
    pathIn(/[a-z]:\\[^"'<>|?*]*?DayZServer_x64\.exe/i) ?? pathIn(/[a-z]:\/[^"'<>|?*]*?DayZServer_x64\.exe/i)
  // The name alone is enough when quotes or line ends have cut off the path.
  const isNamed = serverLines.some(line => /\bDayZServer_x64\.exe\b/i.test(line))
  const pid = firstMatch(text, /\bPID[:=\s]+(\d+)/i, /\bProcess\s*ID[:=\s]+(\d+)/i)?.[1]

  return { name: path || isNamed ? SERVER : null, path, pid: numberOf(pid), thread: findThread(text, lines) }
}

function findThread(text: string, lines: string[]) {
  const thread = threadOf(firstMatch(text, THREAD, /\bThread\s+ID[:=\s]+(\d+)/i))
  const mainThread = lines.find(line => /\benfMain\b/i.test(line))
  // A thread that already has a name wins. Otherwise the `enfMain` line supplies the name, and its
  // first number of 3 to 7 digits the id; without such a number the id found before is kept.
  if (!mainThread || thread?.name) return thread
  return { id: numberOf(/\b\d{3,7}\b/.exec(mainThread)?.[0]) ?? thread?.id, name: 'enfMain' }
}

function findDump(input: string, text: string, lines: string[]) {
  const fileName = /(?<![\w.-])[\w.-]*DayZServer_x64_[\d-]+_[\d-]+\.mdmp/i.exec(input)?.[0]
  const named = /DayZServer_x64_(\d{4}-\d{2}-\d{2})_(\d{2})-(\d{2})-(\d{2})\.mdmp/i.exec(fileName ?? '')
  // The name of the dump carries the time with dashes: `2024-01-02_03-04-05` becomes `2024-01-02
  // 03:04:05`. It goes before any time written in the text.
  if (named) return { fileName, dumpTime: `${named[1]} ${named[2]}:${named[3]}:${named[4]}` }

  const written = firstMatch(
    text,
    /\bDump\s*time[:=\s]+(\d{4}-\d\d-\d\d[ T]\d\d:\d\d:\d\d)/i,
    /\bTime[:=\s]+(\d{4}-\d\d-\d\d[ T]\d\d:\d\d:\d\d)/i,
    /\b(\d{4}-\d\d-\d\d[ T]\d\d:\d\d:\d\d)\b/i,
  )?.[1]
  if (written) return { fileName, dumpTime: written.replace(/T/i, ' ') }

  // The last resort is the first log line's time of day, which has no date.
  const [firstTime] = lines.flatMap(line => /^\d{1,2}:\d\d:\d\d\.\d{3}\b/.exec(line)?.[0] ?? [])
  return { fileName, dumpTime: firstTime }
}

function findException(text: string, lines: string[]) {
  // The word `Thread` alone is too common, so the line must also mention a crash or a plausible
  // id. If there is none, `THREAD` runs on an empty text and the thread stays undefined.
  const threadLine = lines.find(
    line => /\bThread\b/i.test(line) && /\b(?:exception|crash|enfMain|\d{3,7})\b/i.test(line),
  )
  return {
    ...findExceptionCode(text),
    ...findExceptionAddress(text),
    thread: threadOf(THREAD.exec(threadLine ?? '')),
    raw: distinct(
      lines.filter(line => EXCEPTION_LINE.test(line)),
      MAX_EXCEPTION_LINES,
    ),
  }
}

function findExceptionCode(text: string) {
  // The name stands on the same line as the code; what follows below says something else.
  const found = firstMatch(
    text,
    /\bException(?:\s+code)?[:=\s]+(0x[0-9a-f]+)(?: +([a-z_]+))?/i,
    /\bExceptionCode[:=\s]+(0x[0-9a-f]+)/i,
    /\b(0x80000003)\b/i,
  )
  if (found) {
    const code = found[1]!
    // The code keeps the spelling of the dump, while the table is keyed in lower case. A code that
    // is in neither place gets no name.
    return { code, name: found[2] ?? EXCEPTION_NAMES[code.toLowerCase()] }
  }
  // Here the dump has the name but no number, so the code is filled in.
  const name = /\bSTATUS_BREAKPOINT\b/i.exec(text)?.[0]
  return name ? { code: '0x80000003', name } : {}
}

function findExceptionAddress(text: string) {
  // Named groups let the three patterns share the code below, though each captures something
  // different. The offset is optional even after a plus sign.
  const found = firstMatch(
    text,
    /\bException\s+address[:=\s]+(?<module>[\w.-]+\.(?:exe|dll))(?:\+(?<offset>(?:0x)?[0-9a-f]+)?)?/i,
    /\bAddress[:=\s]+(?<address>0x[0-9a-f]+)/i,
    /\b(?<module>DayZServer_x64\.exe)\+(?<offset>(?:0x)?[0-9a-f]+)\b/i,
  )?.groups
  // Without a module there is at most a bare address, and without that the field is undefined.
  if (!found?.module) return { address: normalizeHex(found?.address) }

  const offset = normalizeHex(found.offset)
  return { module: found.module, offset, address: offset ? `${found.module}+${offset}` : found.module }
}

/**
 * Every timed line enters `dayzLogLines`, and at most one of the other lists. Lines without a time
 * are skipped.
 */
function readLogLines(lines: string[]) {
  const dayzLogLines: CrashLogLine[] = []
  const logErrors: CrashLogLine[] = []
  const logWarnings: CrashLogLine[] = []
  const configErrors: CrashConfigError[] = []
  const localizationWarnings: { time: string; key: string; raw: string }[] = []

  // A dump holds most lines several times.
  for (const raw of new Set(lines)) {
    const [, time, message] = /^(\d{1,2}:\d\d:\d\d\.\d{3})\s+(.+)$/.exec(raw) ?? []
    if (!time || !message) continue
    const entry = { time, message, severity: classifyLogSeverity(message) }
    dayzLogLines.push(entry)

    const configError = /^File\s+([^,]+),\s*line\s+(\d+):\s*(.*)$/i.exec(message)
    const missingText = /^Localization not present:(.*)$/i.exec(message)
    // Has to come before the severity checks: `Config:` counts as an error, so such a line would
    // otherwise land in `logErrors`.
    if (configError) {
      const [, file = '', line, problem = ''] = configError
      const place = { time, file: file.trim(), line: Number(line), message: problem.trim(), raw }
      configErrors.push({ ...place, ...explainConfigError(problem) })
    } else if (missingText) localizationWarnings.push({ time, key: missingText[1]!.trim(), raw })
    else if (entry.severity === 'error') logErrors.push(entry)
    else if (entry.severity === 'warning') logWarnings.push(entry)
  }
  return { configErrors, localizationWarnings, logErrors, logWarnings, dayzLogLines }
}

function explainConfigError(problem: string): Partial<CrashConfigError> {
  const after = /\bConfig:\s*End of line encountered after\s+(.*)/i.exec(problem)?.[1]
  // An empty rest still counts as this kind of error; only a missing phrase doesn't.
  if (after === undefined) return {}
  return {
    type: 'config_parse_error',
    detail: 'End of line encountered',
    after: after.trim().replace(/;$/, '').trim(),
    likelyCause: 'Missing quotes, missing assignment value, or malformed semicolon in config file.',
  }
}

export function classifyLogSeverity(message: string): LogSeverity {
  // Errors are tested first, so `Cannot load, file missing` is an error and not a warning.
  if (/\b(?:fatal|exception|crash|error|failed|cannot|can't|invalid)\b|\bConfig:/i.test(message))
    return 'error'
  if (/\b(?:warn|warning|not present|missing|deprecated)\b/i.test(message)) return 'warning'
  return 'info'
}

function findPaths(text: string): string[] {
  // Blanks are allowed, since folders such as `DayZ Server` have them; a path therefore runs on to
  // the next quote, line end or forbidden character. Trimming comes before `distinct`, so `a.dll,`
  // and `a.dll` count as one.
  const paths = captures(text, /(?<!\w)([a-z]:\\[^\n"'<>|?*]*)/gi)
  return distinct(
    paths.map(path => trimEndWhile(path, character => ';,.)]'.includes(character))),
    MAX_PATHS,
  )
}

/** The match of the first pattern that occurs at all, wherever it stands. */
function firstMatch(text: string, ...patterns: RegExp[]): RegExpExecArray | undefined {
  for (const pattern of patterns) {
    const match = pattern.exec(text)
    if (match) return match
  }
  return undefined
}

/**
 * The pattern needs the `g` flag, or `matchAll` throws, and its first group must take part in
 * every match.
 */
const captures = (text: string, pattern: RegExp) => Array.from(text.matchAll(pattern), match => match[1]!)
/**
 * A set keeps the order of first appearance, so the cap drops the latest ones.
 */
const distinct = (texts: string[], most: number) => [...new Set(texts)].slice(0, most)
/**
 * `Number(undefined)` would be NaN, which pruning keeps.
 */
const numberOf = (digits: string | undefined) => (digits === undefined ? undefined : Number(digits))
const threadOf = (match: RegExpExecArray | null | undefined) =>
  match ? { id: Number(match[1]), name: match[2] } : undefined

/**
 * Brings `1A2B`, `0X1A2B` and `0x1a2b` to the same `0x1a2b`.
 */
function normalizeHex(text: string | undefined): string | undefined {
  return text ? `0x${text.trim().replace(/^0x/i, '').toLowerCase()}` : undefined
}
