/** What other features may use of the viewers. */
export const loadCrashReaders = () => import('./crashDumps/crashReaders')
export type {
  CrashClassification,
  CrashDumpReport,
  CrashType,
  ScriptCompileReport,
} from './crashDumps/crashReport'
