/** A crash log, which names scripts that don't compile, or a dump of the process. */
export type CrashType = 'crash_log' | 'mdmp'

/** What was read from a crash file; the kinds differ in everything but this. */
export interface CrashReport {
  errors?: string[]
}

/** A known cause, and the lines that point to it. */
export interface CrashClassification {
  id: string
  label: string
  matches: { detail: string; line: string }[]
}

export interface Crash {
  crashReport: CrashReport
  crashType: CrashType
  crashFileName: string
  crashClassifications: CrashClassification[]
}
