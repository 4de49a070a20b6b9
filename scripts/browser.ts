/*
 * Gives the path of a browser for the manager's windows. If none is found, Chromium is installed
 * first where that is possible; elsewhere a StartFailure tells the user what to do.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { findBrowsers } from '../src/main/shell/browser'
import { StartFailure } from '../src/main/shell/startFailure'

/** Installs a browser where that needs no questions: on Debian, as root. */
export function ensureBrowser(): string {
  // Windows has no `getuid`; the optional call then gives undefined, which is not 0.
  if (!findBrowsers().length && isDebian() && process.getuid?.() === 0) installChromium()
  const [browser] = findBrowsers()
  if (browser) return browser
  throw new StartFailure(
    'Velmora Manager opens its windows with Chromium, Google Chrome, Brave or Microsoft Edge: install one of ' +
      'them, or set VELMORA_BROWSER to the path of another.',
  )
}

function isDebian() {
  // The whole line has to match, so a derivative with `ID_LIKE=debian` does not count.
  return existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))
}

function installChromium() {
  console.log('Installing Chromium, which opens the windows…')
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const apt = (...args: string[]) =>
    spawnSync('apt-get', ['-q', ...args], { env, stdio: 'inherit' }).status === 0
  // The package lists come first: if `update` fails, `install` is not tried.
  if (!apt('update') || !apt('install', '--yes', '--no-install-recommends', 'chromium'))
    throw new StartFailure('Chromium could not be installed: see the messages above.')
}
