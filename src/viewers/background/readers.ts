import type { CrashContentClassifier } from '@/core/titles/dayzContentClassifiers'
import { fromBase64, textFromBase64 } from '@/core/values/base64'
import { classifyCrashReport } from '../crashDumps/classifyCrashReport'
import type { CrashType } from '../crashDumps/crashReport'
import { parseDayzCrashDump } from '../crashDumps/parseDayzCrashDump'
import { parseScriptCompileError } from '../crashDumps/parseScriptCompileError'
import { readPbo } from '../pbo/readPbo'
import { scanPlayers } from '../players/scanPlayers'

/** What takes long to read; each gets the Base64 text of a file. */
export const readers = {
  /** A dump is no text: each of its bytes stands for one character. */
  crashDump: (contents: string) => parseDayzCrashDump(atob(contents)),

  crash(contents: string, type: CrashType, classifiers: CrashContentClassifier[]) {
    const crashReport =
      type === 'mdmp' ? readers.crashDump(contents) : parseScriptCompileError(textFromBase64(contents))
    return { crashReport, crashClassifications: classifyCrashReport(crashReport, type, classifiers) }
  },

  pbo: (contents: string) => readPbo(fromBase64(contents)),
  players: (contents: string) => scanPlayers(fromBase64(contents)),
}

export type Readers = typeof readers

export interface Job {
  reader: keyof Readers
  parameters: unknown[]
}

export type Outcome = { result: unknown } | { error: string }
