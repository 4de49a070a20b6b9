/** Picks a known cause out of the lines of a crash report. */
export interface CrashContentClassifier {
  id: string
  /** What the operator reads. */
  label: string
  /** Dotted paths into the parsed report. */
  fields: string[]
  /** A regular expression without regard to case; its first group is the detail of a match. */
  pattern: string
  /** The kinds of report it runs for; all of them when absent. */
  appliesTo?: ('crash_log' | 'mdmp')[]
}

export const DAYZ_CONTENT_CLASSIFIERS: CrashContentClassifier[] = [
  {
    id: 'engine_freeze',
    label: 'Engine Freeze',
    fields: ['dayzLogLines'],
    pattern: 'No alive in (.*), exceeded timeout',
  },
  {
    id: 'script_compile',
    label: 'Script compile failure',
    fields: ['logWarnings', 'logErrors', 'dayzLogLines', 'errors'],
    pattern: `Can't compile "([^"]+)"`,
  },
  {
    id: 'script_dependency',
    label: 'Script dependencies are unresolved',
    fields: ['logWarnings'],
    pattern: "Warning Message: Addon '(.*)' requires addon '(.*)'",
  },
  {
    id: 'serverdz_format',
    label: 'serverDZ.cfg contains invalid formatting',
    fields: ['dayzLogLines'],
    pattern: 'File serverDZ.cfg, line (.*): (.*)',
  },
]
