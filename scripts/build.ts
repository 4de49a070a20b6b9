/** Builds the page and the host process, each only when one of its sources has changed. */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { StartFailure } from '../src/main/shell/startFailure'

const root = fileURLToPath(new URL('..', import.meta.url))
const vite = join(root, 'node_modules', 'vite', 'bin', 'vite.js')

/**
 * A change outside `sources`, the config and the lock file goes unnoticed. The host's code lies
 * within `src`, so changing it rebuilds the page too.
 */
const parts = [
  {
    name: 'page',
    args: ['build'],
    config: 'vite.config.ts',
    sources: ['src', 'public', 'index.html', 'package.json'],
  },
  {
    name: 'host',
    args: ['build', '-c', 'vite.host.config.ts'],
    config: 'vite.host.config.ts',
    sources: ['src/main', 'src/bridge', 'package.json'],
  },
]

/**
 * Compares a fingerprint of each part's sources with the one kept from its last successful build,
 * and skips the part if they are equal.
 */
export function buildWhatChanged() {
  for (const { name, args, config, sources } of parts) {
    const mark = join(root, 'build', `${name}.sources`)
    const wanted = fingerprint([...sources, config, 'package-lock.json'])
    if (existsSync(mark) && readFileSync(mark, 'utf8') === wanted) continue

    console.log(`Building the ${name}…`)
    // Without its mark a part counts as unbuilt, so a failed or interrupted build is repeated next
    // time.
    rmSync(mark, { force: true })
    const build = spawnSync(process.execPath, [vite, ...args, '--logLevel', 'warn'], {
      cwd: root,
      stdio: 'inherit',
      // Both may be set for something else, and would make another page.
      env: { ...process.env, NODE_ENV: 'production', VITE_GATEWAY: '' },
    })
    if (build.status !== 0) throw new StartFailure(`The ${name} could not be built: see the messages above.`)
    // This fingerprint was taken before the build, so a source edited meanwhile leads to another
    // build.
    writeFileSync(mark, wanted)
  }
}

/**
 * Hashes path, size and modification time, not contents, so merely touching a file causes a build.
 * Sorting keeps the result independent of the order in which folders are read.
 */
function fingerprint(sources: string[]): string {
  const hash = createHash('sha256')
  for (const file of sources.flatMap(listFiles).sort()) {
    const { size, mtimeMs } = statSync(join(root, file))
    hash.update(`${file} ${size} ${mtimeMs}\n`)
  }
  return hash.digest('hex')
}

/**
 * Paths stay relative to `root`. A missing path gives no files, and tests are left out, so editing
 * one builds nothing.
 */
function listFiles(path: string): string[] {
  const full = join(root, path)
  if (!existsSync(full) || path.endsWith('.test.ts')) return []
  if (!statSync(full).isDirectory()) return [path]
  return readdirSync(full).flatMap(name => listFiles(`${path}/${name}`))
}

// Builds at once only when run as a script, not when imported.
if (process.argv[1] === fileURLToPath(import.meta.url)) buildWhatChanged()
