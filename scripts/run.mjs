// Runs one of the project's tasks on a machine that has only Node.js and npm: installs the packages when
// the lock file asks for it, then hands over to scripts/<task>.ts, if one is named. Plain JavaScript of 2019, since
// nothing is there yet and a Node.js that is too old has to get as far as saying so.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const mark = join(root, 'build', 'packages.installed')
/** npm writes it when all packages are there. */
const npmMark = join(root, 'node_modules', '.package-lock.json')

function checkVersion() {
  const { engines } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const [major, minor] = process.versions.node.split('.').map(Number)
  const ranges = engines.node.split(' || ').map(range => {
    const [, sign, from, fromMajor, fromMinor = 0] = /^(\^|>=)((\d+)(?:\.(\d+))?)$/.exec(range)
    const isNewer = sign === '>=' && major > Number(fromMajor)
    return {
      fits: isNewer || (major === Number(fromMajor) && minor >= Number(fromMinor)),
      text: `${from} or ${sign === '>=' ? 'newer' : `a later ${fromMajor}`}`,
    }
  })
  if (ranges.some(({ fits }) => fits)) return
  const wanted = ranges.map(({ text }) => text).join(', or ')
  console.error(`Velmora Manager doesn't run on Node.js ${process.versions.node}. It needs ${wanted}.`)
  process.exit(1)
}

function installPackages() {
  // npm leaves out what doesn't fit the Node.js that runs it.
  const wanted = createHash('sha256')
    .update(process.version)
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(npmMark) && existsSync(mark) && readFileSync(mark, 'utf8') === wanted) return

  console.log('Installing packages…')
  const npm = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32', // npm is a .cmd file there
  })
  if (npm.status !== 0) process.exit(npm.status || 1)
  mkdirSync(dirname(mark), { recursive: true })
  writeFileSync(mark, wanted)
}

const [task, ...args] = process.argv.slice(2)
checkVersion()
installPackages()
if (!task) process.exit()

const child = spawn(process.execPath, ['--import', 'tsx', join(root, 'scripts', 'task.ts'), task, ...args], {
  cwd: root,
  stdio: 'inherit',
})
// The terminal sends Ctrl+C to both; the task ends what it started and its exit code counts.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => child.kill('SIGTERM'))
child.on('exit', (code, signal) => process.exit(code === null ? (signal === 'SIGINT' ? 130 : 1) : code))
