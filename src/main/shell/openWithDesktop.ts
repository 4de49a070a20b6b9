import { spawn } from 'node:child_process'
import { isAbsolute } from 'node:path'

/** The target is added as the last argument. */
function findOpener(target: string): [program: string, ...args: string[]] {
  if (process.platform === 'darwin') return ['open']
  if (process.platform !== 'win32') return ['xdg-open']
  // What opens addresses finds no file with letters outside of the system's code page in its path.
  return ['rundll32.exe', isAbsolute(target) ? 'shell32.dll,ShellExec_RunDLL' : 'url.dll,FileProtocolHandler']
}

/** Some openers stay until the opened program ends, so one that is still running by then has succeeded. */
const GRACE_MS = 2_000

/**
 * Opens a file, folder or address with the program that the desktop has for it. Rejects when there is none.
 * The target is handed over as one argument, never through a command line.
 */
export function openWithDesktop(target: string): Promise<void> {
  const [program, ...args] = findOpener(target)

  return new Promise((resolve, reject) => {
    const opener = spawn(program, [...args, target], { detached: true, stdio: 'ignore' })
    const grace = setTimeout(resolve, GRACE_MS)
    opener.on('error', cause => {
      clearTimeout(grace)
      reject(new Error(`The desktop can't open anything: ${program} doesn't start`, { cause }))
    })
    opener.on('exit', code => {
      clearTimeout(grace)
      if (code) reject(new Error(`The desktop found no program to open this (${program} ended with ${code})`))
      else resolve()
    })
    opener.unref()
  })
}
