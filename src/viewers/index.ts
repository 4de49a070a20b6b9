/** What other features may use of the viewers. */
export { classifyCrashReport } from './crashDumps/classifyCrashReport'
export { parseDayzCrashDump } from './crashDumps/parseDayzCrashDump'
export { parseScriptCompileError } from './crashDumps/parseScriptCompileError'
export type {
  CrashClassification,
  CrashDumpReport,
  CrashType,
  ScriptCompileReport,
} from './crashDumps/crashReport'
