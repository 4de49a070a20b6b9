/** All that reads crash files, in one piece that is loaded with the first of them. */
export { classifyCrashReport } from './classifyCrashReport'
export { parseDayzCrashDump } from './parseDayzCrashDump'
export { parseScriptCompileError } from './parseScriptCompileError'
