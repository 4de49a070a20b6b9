/*
 * Tests each classifier's pattern against the texts found at its field paths in a crash report.
 * Classifiers that exclude the crash type, have no usable pattern or match nothing are left out,
 * so the result may be empty. The report itself isn't changed.
 */
import type { CrashContentClassifier } from '@/core/titles/dayzContentClassifiers'
import type { CrashClassification, CrashDumpReport, CrashType, ScriptCompileReport } from './crashReport'

/**
 * Counted for each classifier separately.
 */
const MAX_MATCHES = 100

/** The known causes that the lines of a crash report point to, in the order of the table. */
export function classifyCrashReport(
  report: CrashDumpReport | ScriptCompileReport | null | undefined,
  crashType: CrashType,
  classifiers: CrashContentClassifier[] | null | undefined,
): CrashClassification[] {
  if (!report || !Array.isArray(classifiers)) return []

  return classifiers.flatMap(classifier => {
    const { id, label, fields, appliesTo } = classifier
    if (appliesTo && !appliesTo.includes(crashType)) return []
    const pattern = compile(classifier)
    if (!pattern) return []

    const matches = findMatches(
      fields.flatMap(path => textsAt(report, path)),
      pattern,
    )
    return matches.length > 0 ? [{ id, label, matches }] : []
  })
}

function compile({ id, pattern }: CrashContentClassifier): RegExp | undefined {
  if (!pattern) return undefined
  try {
    // Without the global flag, exec begins at the start of each line and carries no position over
    // from the last.
    return new RegExp(pattern, 'i')
  } catch (cause) {
    console.warn('[classifyCrashReport] Invalid pattern for classifier', id, cause)
    return undefined
  }
}

/** One entry for each different text: log lines stand in several fields of a report. */
function findMatches(texts: string[], pattern: RegExp): CrashClassification['matches'] {
  const matches: CrashClassification['matches'] = []
  for (const line of new Set(texts)) {
    const match = pattern.exec(line)
    // The pattern's first group is the detail if it took part in the match, otherwise the whole
    // match is.
    if (match) matches.push({ detail: (match[1] ?? match[0]).trim(), line })
    if (matches.length === MAX_MATCHES) break
  }
  return matches
}

function textsAt(report: object, path: string): string[] {
  // A path such as a.b reads report.a.b; a missing step gives undefined, and so no texts.
  const value = path
    .split('.')
    .reduce<unknown>((step, key) => (step as Record<string, unknown> | null | undefined)?.[key], report)
  return Array.isArray(value) ? value.map(textOf).filter(text => text !== '') : []
}

function textOf(element: unknown): string {
  if (typeof element !== 'object' || element === null) return String(element ?? '')
  const { message, text, raw } = element as Record<string, unknown>
  // The first of the three that isn't empty wins.
  return String(message || text || raw || '')
}
