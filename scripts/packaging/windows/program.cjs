/* eslint-disable @typescript-eslint/no-require-imports -- a program with a script inside runs no other kind */
// Starts Velmora Manager: the newest update that was installed, or else the version that lies here.
const { spawn } = require('node:child_process')
const { existsSync, readFileSync } = require('node:fs')
const { dirname, join } = require('node:path')
const { pathToFileURL } = require('node:url')
const { constants, runInThisContext } = require('node:vm')

const home = dirname(process.execPath)
const pointer = join(home, 'updates', 'current')
const update = existsSync(pointer) ? readFileSync(pointer, 'utf8') : ''
const program = join(home, 'updates', update, 'Velmora Manager.exe')

if (update && existsSync(program)) {
  spawn(program, process.argv.slice(2), { detached: true, stdio: 'ignore' }).unref()
} else {
  process.argv.push('--packaged')
  const host = pathToFileURL(join(home, 'app', 'build', 'host', 'start.mjs'))
  runInThisContext(`import(${JSON.stringify(host)})`, {
    importModuleDynamically: constants.USE_MAIN_CONTEXT_DEFAULT_LOADER,
  })
}
