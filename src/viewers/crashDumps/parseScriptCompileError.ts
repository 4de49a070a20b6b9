import type { ScriptCompileReport } from './crashReport'

/** Reads the module that failed to compile, and what the compiler says about it, out of a crash log. */
export function parseScriptCompileError(crashLog: string | null | undefined): ScriptCompileReport {
  const text = String(crashLog ?? '')
  const failure = /Can't compile "([^"]+)" script module!/i.exec(text)
  if (!failure) return { module: null, errors: [] }

  const [report = ''] = text.slice(failure.index).split(/\bRuntime mode\b/i, 1)
  const errors = report
    .split('\n')
    .map(line => line.trim())
    .filter(line => line !== '' && !/^Can't compile/i.test(line))
  return { module: failure[1]!, errors }
}
