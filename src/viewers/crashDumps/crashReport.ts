/** What a crash dump says about the crash. Whatever the dump doesn't mention is absent. */
export interface CrashDumpReport {
  metadata?: { parser?: string; parsedAt?: string; inputLength?: number; normalizedLength?: number }
  process?: { name?: string; path?: string; pid?: number; thread?: CrashThread }
  dump?: { fileName?: string; dumpTime?: string }
  exception?: {
    code?: string
    name?: string
    /** `module+offset`, the module alone, or a bare address. */
    address?: string
    module?: string
    offset?: string
    thread?: CrashThread
    raw?: string[]
  }
  commandLine?: CrashCommandLine
  configErrors?: CrashConfigError[]
  localizationWarnings?: { time?: string; key?: string; raw?: string }[]
  logErrors?: CrashLogLine[]
  logWarnings?: CrashLogLine[]
  /** Every log line; `logErrors` and `logWarnings` hold the same objects. */
  dayzLogLines?: CrashLogLine[]
  paths?: string[]
  modules?: string[]
  rawMatches?: { importantLines?: string[] }
}

interface CrashThread {
  id?: number
  name?: string
}

export type ArgumentValue = number | boolean | string | string[]

interface CrashCommandLine {
  raw?: string
  executable?: string
  args?: Record<string, ArgumentValue>
  flags?: string[]
}

export interface CrashLogLine {
  time?: string
  message?: string
  severity?: LogSeverity
}

export type LogSeverity = 'error' | 'warning' | 'info'

export interface CrashConfigError {
  time?: string
  file?: string
  line?: number
  message?: string
  raw?: string
  type?: 'config_parse_error'
  detail?: string
  /** What the broken line of the config ends with. */
  after?: string
  likelyCause?: string
}

/** What a crash log says about scripts that don't compile. */
export interface ScriptCompileReport {
  module: string | null
  errors: string[]
}

/** A crash log read by `parseScriptCompileError`, or a dump read by `parseDayzCrashDump`. */
export type CrashType = 'crash_log' | 'mdmp'

/** A known cause, and the lines that point to it. */
export interface CrashClassification {
  id: string
  label: string
  matches: { detail: string; line: string }[]
}
