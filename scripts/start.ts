/** `npm start`: sees to a browser, builds what changed and opens the manager. */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { findBrowsers, hasDisplay } from '../src/main/shell/browser'
import { buildWhatChanged } from './build'

function stop(message: string): never {
  console.error(message)
  process.exit(1)
}

const isDebian = () =>
  existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))

function installBrowser() {
  if (!isDebian() || process.getuid?.() !== 0) {
    stop(
      'Velmora Manager opens its windows with Chromium, Google Chrome, Brave or Microsoft Edge: install one of them.',
    )
  }
  console.log('Installing Chromium, which opens the windows…')
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args: string[]) =>
    spawnSync('apt-get', ['-q', ...args], { env, stdio: 'inherit' }).status === 0
  const isInstalled = apt('update') && apt('install', '--yes', '--no-install-recommends', 'chromium')
  if (!isInstalled) stop('Chromium could not be installed: see the messages above.')
}

if (!hasDisplay()) {
  stop(
    'There is no display here to open windows on. Start the manager in a desktop session or through "ssh -X", ' +
      'or run "npm run web" and open it in a browser.',
  )
}
if (!process.env.VELMORA_BROWSER && !findBrowsers().length) installBrowser()
try {
  buildWhatChanged()
} catch (cause) {
  stop((cause as Error).message)
}
console.log('Opening Velmora Manager…')
await import(new URL('../build/host/start.mjs', import.meta.url).href)
