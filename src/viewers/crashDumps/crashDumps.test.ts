import { expect, it, vi } from 'vitest'
import { DAYZ_CONTENT_CLASSIFIERS } from '@/core/titles/dayzContentClassifiers'
import { classifyCrashReport } from './classifyCrashReport'
import { pruneEmptyValues } from './dumpText'
import { parseDayzCrashDump } from './parseDayzCrashDump'
import { parseScriptCompileError } from './parseScriptCompileError'

/** Readable stretches between bytes that mean nothing, as in the memory of a process. */
function dumpOf(...texts: string[]): string {
  // The NUL at either end becomes a line end in `normalizeDumpText`, so each text stands on lines
  // of its own. The bytes between turn into blanks, except `é` and `\xff`, which count as
  // readable.
  const noise = '\0\x01\x7f\x90é\xff\0'
  return `MDMP\x93\xa7${noise}${texts.join(noise)}${noise}`
}

/**
 * The quoted `"-mod=x"` starts with a quote, not a dash, so it is no argument and can't compete
 * with the later `-mod`. The id is beyond the safe integers and has to stay a string.
 */
const COMMAND_LINE =
  '"C:\\DayZ Server\\DayZServer_x64.exe" -config=serverDZ.cfg -port=2302 -dologs "-mod=x" -mod=ModA;ModB; -id=76561198000000001'
/**
 * One line for each branch of `readLogLines`. The last is only `info`, because the severity
 * pattern wants the whole word `error`, not `errors`.
 */
const LOG = [
  '12:00:01.123 File serverDZ.cfg, line 12: Config: End of line encountered after hostname;',
  '12:00:02.000 Localization not present: STR_X',
  '12:00:03.000 No alive in 120 s, exceeded timeout',
  "12:00:04.000 Warning Message: Addon 'A' requires addon 'B'",
  '12:00:05.000 Cannot open world; 2 errors',
  '12:00:06.000 2 errors seen',
]

// Even positions hold `{}`, so half of the 130,000 elements go, and `none` disappears with its
// empty list.
it('drops what is empty from lists of any length', () => {
  const lines = Array.from({ length: 130_000 }, (_, index) => (index % 2 ? { message: 'x' } : {}))
  expect(pruneEmptyValues({ lines, none: [] })).toEqual({ lines: Array(65_000).fill({ message: 'x' }) })
})

// Two facts compete on purpose: the time in the file name beats the written 2020 one, and the
// `enfMain` line with 1234 beats the nameless thread 812.
it('reads a crash out of the memory of a server', () => {
  const report = parseDayzCrashDump(
    dumpOf(
      'DayZServer_x64_2024-01-02_03-04-05.mdmp',
      'Dump time: 2020-01-01 00:00:00',
      'PID: 4711',
      'Thread: 812',
      'main loop enfMain 1234',
      'Exception code: 0xC0000005\r\nException address: DayZServer_x64.exe+1A2B',
      COMMAND_LINE,
      'loaded D:\\mods\\a.pbo); C:\\Windows\\ntdll.dll',
      ...LOG,
      LOG[4]!,
    ),
  )

  expect(report).toMatchObject({
    dump: { fileName: 'DayZServer_x64_2024-01-02_03-04-05.mdmp', dumpTime: '2024-01-02 03:04:05' },
    process: {
      name: 'DayZServer_x64.exe',
      path: 'C:\\DayZ Server\\DayZServer_x64.exe',
      pid: 4711,
      thread: { id: 1234, name: 'enfMain' },
    },
    exception: {
      code: '0xC0000005',
      name: 'STATUS_ACCESS_VIOLATION',
      module: 'DayZServer_x64.exe',
      offset: '0x1a2b',
      address: 'DayZServer_x64.exe+0x1a2b',
    },
    commandLine: {
      executable: 'C:\\DayZ Server\\DayZServer_x64.exe',
      args: { config: 'serverDZ.cfg', port: 2302, mod: ['ModA', 'ModB'], id: '76561198000000001' },
      flags: ['dologs'],
    },
    configErrors: [{ file: 'serverDZ.cfg', line: 12, after: 'hostname', type: 'config_parse_error' }],
    localizationWarnings: [{ time: '12:00:02.000', key: 'STR_X' }],
    modules: ['DayZServer_x64.exe', 'ntdll.dll'],
  })
  expect(report.dayzLogLines!.map(line => line.severity)).toEqual(
    ['error', 'warning', 'info', 'warning', 'error', 'info'], // a repeated line counts once
  )
  // The `Config:` line is an error too, but is filed under `configErrors`, which leaves `Cannot
  // open world`.
  expect(report.logErrors).toHaveLength(1)
  // `toBe` compares identity: both lists must share the object.
  expect(report.logErrors![0]).toBe(report.dayzLogLines![4])
  // Blanks, brackets and semicolons may occur inside a path, so both files come out as one;
  // trimming touches the end alone.
  expect(report.paths).toContain('D:\\mods\\a.pbo); C:\\Windows\\ntdll.dll')

  const causes = classifyCrashReport(report, 'mdmp', DAYZ_CONTENT_CLASSIFIERS)
  expect(causes.map(cause => [cause.id, cause.matches.map(match => match.detail)])).toEqual([
    ['engine_freeze', ['120 s']],
    ['script_dependency', ['A']],
    ['serverdz_format', ['12: Config']],
  ])
})

it.each([
  ['Exception code: 0xC0000005 ACCESS_VIOLATION', { code: '0xC0000005', name: 'ACCESS_VIOLATION' }],
  ['Exception code: 0xC0000005\0Thread', { code: '0xC0000005', name: 'STATUS_ACCESS_VIOLATION' }],
  ['ExceptionCode=0xdeadbeef', { code: '0xdeadbeef' }],
  ['hit STATUS_BREAKPOINT', { code: '0x80000003', name: 'STATUS_BREAKPOINT' }],
  ['Exception address: ntdll.dll', { address: 'ntdll.dll', module: 'ntdll.dll' }],
  ['Address: 0x7FFE', { address: '0x7ffe' }],
])('finds the exception in %j', (text, exception) => {
  // `raw` merely repeats lines of the input, so the derived fields are compared without it.
  const { raw: _, ...found } = parseDayzCrashDump(text).exception!
  expect(found).toEqual(exception)
})

// In order: a labelled line, arguments that go on over a line end, a first mention without
// arguments that is passed over, and the fallback to a whole line that has a dash option
// somewhere.
it.each([
  ['Command line: DayZServer_x64.exe -a=1', 'DayZServer_x64.exe -a=1'],
  ['started C:\\x\\DayZServer_x64.exe -a=1 \n -b', 'C:\\x\\DayZServer_x64.exe -a=1 -b'],
  ['DayZServer_x64.exe stopped\nDayZServer_x64.exe -a=1', 'DayZServer_x64.exe -a=1'],
  ['DayZServer_x64.exe started with -a', 'DayZServer_x64.exe started with -a'],
])('finds the command line in %j', (text, commandLine) => {
  expect(parseDayzCrashDump(text).commandLine?.raw).toBe(commandLine)
})

it('says nothing about an empty dump, and copes with one long run of characters', () => {
  const nothing = { metadata: { inputLength: 0, normalizedLength: 0 } }
  expect(Object.keys(parseDayzCrashDump(''))).toEqual(['metadata'])
  expect(parseDayzCrashDump(null)).toMatchObject(nothing)
  // A pattern that starts anew at each of 300,000 equal characters would take quadratic time.
  // Quotes and NULs also break the path, yet the name is still found.
  for (const character of ['A', '.', '\0', '"', '\xff', ';']) {
    const path = `C:\\x${character.repeat(300_000)}`
    expect(parseDayzCrashDump(`${path}y DayZServer_x64.exe -a`).process?.name).toBe('DayZServer_x64.exe')
  }
})

it('reads what the compiler says out of a crash log', () => {
  const log = `------\r\nCan't compile "World" script module!\r\n\r\nscripts/a.c(7): Undefined variable\r\nRuntime mode\r\nCLI params`
  const report = parseScriptCompileError(log)
  expect(report).toEqual({ module: 'World', errors: ['scripts/a.c(7): Undefined variable'] })
  expect(parseScriptCompileError('Runtime mode')).toEqual({ module: null, errors: [] })
})

// 150 errors and the module match, but 100 matches are expected. The unreadable pattern warns once
// without stopping the rules after it.
it('classifies by every sound rule of the table', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const errors = Array.from({ length: 150 }, (_, index) => `broken ${index}`)
  const rule = { fields: ['errors', 'errors', 'module', 'no.such'], label: 'L' }
  const causes = classifyCrashReport({ module: 'broken', errors }, 'crash_log', [
    { ...rule, id: 'invalid', pattern: '(' },
    { ...rule, id: 'for dumps', pattern: 'broken', appliesTo: ['mdmp'] },
    { ...rule, id: 'sound', pattern: 'BROKEN' },
  ])
  expect(causes).toEqual([{ id: 'sound', label: 'L', matches: expect.objectContaining({ length: 100 }) }])
  expect(warn).toHaveBeenCalledOnce()
})
