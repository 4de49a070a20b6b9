/* eslint-disable @typescript-eslint/no-require-imports -- a program with a script inside runs no other kind */
// Starts Velmora Manager: the newest update that was installed, or else the version that lies here.
const { spawn, spawnSync } = require('node:child_process')
const { existsSync, readFileSync } = require('node:fs')
const { dirname, join } = require('node:path')
const { pathToFileURL } = require('node:url')
const { constants, runInThisContext } = require('node:vm')

const home = dirname(process.execPath)
const pointer = join(home, 'updates', 'current')
const update = existsSync(pointer) ? readFileSync(pointer, 'utf8') : ''
const program = join(home, 'updates', update, 'Velmora Manager.exe')

/** The part that shows all other failures is missing too. */
function askToUnpack() {
  const show = `[Windows.Forms.MessageBox]::Show($env:FAILURE, 'Velmora Manager', 'OK', 'Warning')`
  const script = `Add-Type -AssemblyName System.Windows.Forms; ${show}`
  const FAILURE = 'Unpack the whole archive first. Then start Velmora Manager from the new folder.'
  spawnSync('powershell', ['-NoProfile', '-Command', script], {
    env: { ...process.env, FAILURE },
    stdio: 'ignore',
    windowsHide: true,
  })
}

if (update && existsSync(program)) {
  spawn(program, process.argv.slice(2), { detached: true, stdio: 'ignore' }).unref()
} else if (!existsSync(join(home, 'app'))) {
  askToUnpack() // Explorer takes a program that is started in an archive out of it alone
  process.exitCode = 1
} else {
  process.argv.push('--packaged')
  const host = pathToFileURL(join(home, 'app', 'build', 'host', 'start.mjs'))
  runInThisContext(`import(${JSON.stringify(host)})`, {
    importModuleDynamically: constants.USE_MAIN_CONTEXT_DEFAULT_LOADER,
  })
}
