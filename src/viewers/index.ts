/** What other features may use of the viewers. */
export { readInBackground } from './background/readInBackground'
export type {
  CrashClassification,
  CrashDumpReport,
  CrashType,
  ScriptCompileReport,
} from './crashDumps/crashReport'
