import { spawn } from 'node:child_process'

type Program = [name: string, ...args: string[]]

function dialogPrograms(title: string, message: string): Program[] {
  if (process.platform === 'win32') {
    // The texts travel in the environment: as a part of the command they would be read as one.
    const show = '[Windows.Forms.MessageBox]::Show($env:FAILURE, $env:FAILURE_TITLE, "OK", "Error")'
    return [['powershell', '-NoProfile', '-Command', `Add-Type -AssemblyName System.Windows.Forms; ${show}`]]
  }
  return [
    ['zenity', '--error', '--no-markup', `--title=${title}`, `--text=${message}`],
    ['kdialog', '--title', title, '--error', message],
    ['notify-send', title, message],
  ]
}

/** Tells an operator who started the program from the desktop why no window opens. */
export async function showFailure(title: string, message: string) {
  const env = { ...process.env, FAILURE: message, FAILURE_TITLE: title }
  for (const [name, ...args] of dialogPrograms(title, message)) {
    const hasShown = await new Promise<boolean>(resolve => {
      spawn(name, args, { env, stdio: 'ignore', windowsHide: true })
        .on('error', () => resolve(false)) // not installed
        .on('exit', () => resolve(true))
    })
    if (hasShown) return
  }
}
