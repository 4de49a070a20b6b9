import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { basename, delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { connectDevTools, type DevTools } from './devtools'
import type { Bounds } from './shell'
import { StartFailure } from './startFailure'

/** The page is built for it, and the README names it. */
const OLDEST_VERSION = 120

const LINUX_PROGRAMS = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'brave-browser',
  'vivaldi-stable',
  'microsoft-edge-stable',
  'microsoft-edge',
]

/** Edge comes last: some of its versions don't start when they are driven over a pipe. */
const WINDOWS_PROGRAMS = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'BraveSoftware\\Brave-Browser\\Application\\brave.exe',
  'Vivaldi\\Application\\vivaldi.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
]

const MAC_PROGRAMS = ['Google Chrome', 'Chromium', 'Brave Browser', 'Vivaldi', 'Microsoft Edge']

/** The browser that the operator has chosen, else those of the Chromium family on this machine, the best one first. */
export function findBrowsers(): string[] {
  const { env } = process
  if (env.VELMORA_BROWSER) return [findProgram(env.VELMORA_BROWSER)]
  if (process.platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LocalAppData].filter(folder => !!folder)
    return WINDOWS_PROGRAMS.flatMap(program => folders.map(folder => join(folder!, program))).filter(
      existsSync,
    )
  }
  if (process.platform === 'darwin') {
    return MAC_PROGRAMS.flatMap(name =>
      ['/Applications', join(homedir(), 'Applications')].map(
        folder => `${folder}/${name}.app/Contents/MacOS/${name}`,
      ),
    ).filter(existsSync)
  }
  const folders = [...(env.PATH ?? '').split(delimiter), '/usr/bin', '/usr/local/bin', '/snap/bin']
  const found = LINUX_PROGRAMS.flatMap(name => {
    const folder = folders.find(folder => folder && existsSync(join(folder, name)))
    return folder ? [join(folder, name)] : []
  })
  return [...found.filter(program => !findSnap(program)), ...found.filter(findSnap)]
}

/** The browser's program at the path that the operator has named. On macOS that may be the whole application. */
function findProgram(path: string): string {
  if (!existsSync(path)) throw new StartFailure(`There is no browser at ${path}.`)
  if (!statSync(path).isDirectory()) return path
  const program = join(path, 'Contents', 'MacOS', basename(path, '.app'))
  if (existsSync(program)) return program
  throw new StartFailure(`${path} is a folder: name the browser's program in it.`)
}

export function hasDisplay(): boolean {
  return process.platform !== 'linux' || !!process.env.DISPLAY || !!process.env.WAYLAND_DISPLAY
}

/** The name of the Snap package that the program belongs to, if it does; some distributions start it by a script. */
function findSnap(program: string): string | undefined {
  const target = realpathSync(program)
  if (target.includes('/snap')) return basename(program)
  return readStart(target).match(/^#![^]*\/snap\/bin\/([\w-]+)/)?.[1]
}

/** Enough of a script; other programs have hundreds of megabytes. */
function readStart(path: string): string {
  const file = openSync(path, 'r')
  try {
    const start = Buffer.alloc(4096)
    return start.toString('latin1', 0, readSync(file, start))
  } finally {
    closeSync(file)
  }
}

const FLAGS = [
  '--no-startup-window',
  '--remote-debugging-pipe',
  // With the system's keyring, a locked one would hold back every request.
  '--password-store=basic',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-extensions',
  '--disable-component-update',
  '--hide-crash-restore-bubble',
  '--force-dark-mode',
  // Connections go direct, with HTTP/1.1 and without a cache.
  '--no-proxy-server',
  '--disable-http2',
  '--disk-cache-size=1',
  // Timers and connections run on while a window is minimised or covered.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  // The browser asks its maker nothing.
  '--disable-background-networking',
  `--disable-features=${[
    ...['AutofillServerCommunication', 'OptimizationHints', 'NetworkTimeServiceQuerying'],
    ...['Translate', 'MediaRouter'],
    // Without an address bar, the page that draws its suggestions costs two seconds of work for nothing.
    ...['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup'],
  ]}`,
]

/** What no flag keeps the browser from asking finds no address. */
const NOWHERE = { 'accounts.google.com': '~NOTFOUND', 'update.googleapis.com': '~NOTFOUND' }

const ANSWER_TIMEOUT_MS = 10_000
const LAST_ANSWER_TIMEOUT_MS = 30_000
const EXIT_TIMEOUT_MS = 5_000

interface BrowserOptions {
  /** The desktop groups the windows under this name. */
  name: string
  profileDir: string
  bounds?: Bounds
  headless?: boolean
  allowDebugging?: boolean
  extraArgs?: string[]
  /** Where the browser finds hosts, by name. */
  hosts?: Record<string, string>
}

export interface Browser {
  devtools: DevTools
  /** Where the browser can read files that the host writes for it. */
  profileDir: string
  debuggingAddress?: string
  /** Opens a window without tabs at this address. */
  openWindow(address: string): void
  quit(): Promise<void>
}

/** Starts the first browser that answers. No window opens yet. */
export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  if (!options.headless && !hasDisplay())
    throw new StartFailure('There is no display here to open windows on.')

  const programs = findBrowsers()
  if (!programs.length) {
    throw new StartFailure('No browser found: install Chromium, Google Chrome, Brave or Microsoft Edge.')
  }
  const faults: string[] = []
  for (const [index, program] of programs.entries()) {
    const isLast = index === programs.length - 1
    const browser = await tryBrowser(program, options, isLast ? LAST_ANSWER_TIMEOUT_MS : ANSWER_TIMEOUT_MS)
    if (typeof browser !== 'string') return browser
    faults.push(`${program} ${browser}`)
  }
  throw new StartFailure(faults.join('\n'))
}

const NO_ANSWER =
  "doesn't answer. Perhaps it isn't of the Chromium family, or a policy of this computer forbids developer tools."

/** Answers what is wrong with a browser that can't be used. */
async function tryBrowser(
  program: string,
  options: BrowserOptions,
  timeoutMs: number,
): Promise<Browser | string> {
  const profileDir = findProfileDir(program, options.profileDir)
  mkdirSync(join(profileDir, 'Default'), { recursive: true, mode: 0o700 })

  const common = [
    `--user-data-dir=${profileDir}`,
    `--class=${options.name.replaceAll(' ', '')}`,
    '--test-type', // spares each window a bar that warns of the flags below
  ]
  if (process.getuid?.() === 0) {
    if (!options.headless) {
      console.warn('Started as root, the browser runs without its sandbox. An ordinary account is safer.')
    }
    common.push('--no-sandbox')
  }
  const hosts = Object.entries({ ...NOWHERE, ...options.hosts }).map(
    ([name, place]) => `MAP ${name} ${place}`,
  )
  const args = [
    ...common,
    ...FLAGS,
    `--host-resolver-rules=${hosts.join(' , ')}`,
    ...placeFlags(options.bounds),
    ...(options.extraArgs ?? []),
  ]
  if (options.headless) args.push('--headless=new')
  if (options.allowDebugging) args.push('--remote-debugging-port=0')
  const portFile = join(profileDir, 'DevToolsActivePort')
  rmSync(portFile, { force: true })

  // In a process group of its own, the browser outlives Ctrl+C until the host has closed it in good order.
  const detached = process.platform !== 'win32'
  const env = findEnvironment(profileDir)
  const deadline = Date.now() + timeoutMs
  while (Date.now() < deadline) {
    prepareProfile(join(profileDir, 'Default')) // each time, since a browser that still closes writes last
    const child = spawn(program, args, {
      detached,
      env,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    })
    const exited = new Promise<number | null>(resolve => {
      child.on('exit', resolve)
      child.on('error', () => resolve(-1))
    })
    const devtools = connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
    const patience = new AbortController()
    let version = 0
    const outcome = await Promise.race([
      devtools.send('Browser.getVersion').then(
        ({ userAgent }) => {
          version = Number(/Chrome\/(\d+)/.exec(userAgent)?.[1])
          return 'ready' as const
        },
        () => exited,
      ),
      delay(deadline - Date.now(), 'silent' as const, { signal: patience.signal }).catch(
        () => 'silent' as const,
      ),
    ])
    patience.abort()

    if (outcome === 'ready' && !(version < OLDEST_VERSION)) {
      return {
        devtools,
        profileDir,
        debuggingAddress: options.allowDebugging
          ? `http://127.0.0.1:${await readPort(portFile, deadline)}`
          : undefined,
        openWindow(address) {
          // Started again, the program hands the address over to the running browser and ends.
          spawn(program, [...common, `--app=${address}`], { detached, env, stdio: 'ignore' })
            .on('error', cause => console.warn('[Shell] No window opens:', cause))
            .unref()
        },
        async quit() {
          await quit(child, devtools, exited)
          prepareProfile(join(profileDir, 'Default'), 5) // on Windows, a scanner may still read what was just written
        },
      }
    }
    child.kill('SIGKILL')
    if (outcome === 'ready') return `is version ${version}, but the windows need ${OLDEST_VERSION} or newer.`
    // 0: it handed over to a browser that still closes after an earlier run. That one soon frees the profile.
    if (outcome !== 0) return outcome === -1 ? "can't be started." : NO_ANSWER
    await delay(250)
  }
  return NO_ANSWER
}

/** Snap packages see neither the temporary folder nor hidden folders of the home folder, so theirs lies elsewhere. */
function findProfileDir(program: string, wanted: string): string {
  const snap = findSnap(program)
  if (!snap) return wanted
  const hash = createHash('sha256').update(wanted).digest('hex')
  return join(homedir(), 'snap', snap, 'common', `profile-${hash.slice(0, 16)}`)
}

/** On Linux the browser finds a path with other letters than those of English only where the locale is UTF-8. */
function findEnvironment(profileDir: string): NodeJS.ProcessEnv {
  const isPlain = process.platform !== 'linux' || /^\p{ASCII}*$/u.test(profileDir)
  if (isPlain || /^UTF-?8/i.test(String(spawnSync('locale', ['charmap']).stdout))) return process.env
  return { ...process.env, LC_ALL: 'C.UTF-8' }
}

function placeFlags(bounds?: Bounds): string[] {
  if (!bounds) return []
  const size = `--window-size=${bounds.width},${bounds.height}`
  return bounds.x === undefined ? [size] : [size, `--window-position=${bounds.x},${bounds.y}`]
}

/** Saved passwords, what was typed into forms, and what the fields of each page held. */
const PRIVATE_FILES = /^Login Data|Web Data|^Sessions/

/** The browser keeps no passwords: its key for them is the same everywhere, and what fields held lies in the clear. */
function prepareProfile(folder: string, maxRetries = 0) {
  const stored = existsSync(folder) ? readdirSync(folder).filter(name => PRIVATE_FILES.test(name)) : []
  const steps = [
    () => adjustPreferences(join(folder, 'Preferences')),
    ...stored.map(name => () => rmSync(join(folder, name), { recursive: true, force: true, maxRetries })),
  ]
  for (const step of steps) {
    try {
      step()
    } catch {
      // A browser that still closes uses the file. The next try comes when it has ended.
    }
  }
}

function adjustPreferences(path: string) {
  const known = existsSync(path) ? parsePreferences(readFileSync(path, 'utf8')) : undefined
  const preferences = known ?? { download: { prompt_for_download: true } }
  const adjusted: Preferences = {
    ...preferences,
    credentials_enable_service: false,
    profile: { ...preferences.profile, password_manager_leak_detection: false },
    autofill: { ...preferences.autofill, profile_enabled: false },
  }
  writeFileSync(`${path}.new`, JSON.stringify(adjusted))
  renameSync(`${path}.new`, path)
}

interface Preferences {
  credentials_enable_service?: boolean
  download?: object
  profile?: object
  autofill?: object
}

/** Nothing for a damaged file, in whose place the browser would begin a new one too. */
function parsePreferences(text: string): Preferences | undefined {
  try {
    return (JSON.parse(text) as Preferences | null) ?? undefined
  } catch {
    return undefined
  }
}

/** The browser writes the port that it chose into a file, a moment after its start. */
async function readPort(file: string, deadline: number): Promise<string> {
  while (Date.now() < deadline) {
    const [port] = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
    if (port) return port
    await delay(20)
  }
  throw new Error('The browser opened no debugging port')
}

async function quit(child: ChildProcess, devtools: DevTools, exited: Promise<unknown>) {
  devtools.send('Browser.close').catch(() => {})
  const impatience = setTimeout(() => child.kill('SIGKILL'), EXIT_TIMEOUT_MS)
  await exited
  clearTimeout(impatience)
}
