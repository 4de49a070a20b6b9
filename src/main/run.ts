/**
 * The program itself: starts the manager as the environment asks for, and ends it in good order.
 *
 * - `VELMORA_BROWSER`: path of the browser that opens the windows
 * - `VELMORA_USER_DATA`: folder of settings, saved agents and browser profile
 * - `VELMORA_AGENT_CA`: PEM file of the authority that certifies the agents; only its certificates count then
 * - `VELMORA_AGENT_CA_ORGANISATION`: without that file, the name in which agents' certificates are issued
 * - `VELMORA_DEV_SERVER`: address of a development server that stands in for the built page
 * - `VELMORA_DIAGNOSTIC_PLAYER`: explained in the log when a players database is read
 * - `VELMORA_STAND_IN`: address of a stand-in for all outside services, for tests of the packaged manager
 */
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { showFailure } from './shell/showFailure'
import { startManager, type Manager, type ManagerOptions } from './start'
import { readAgentAuthority } from './agents/agentAuthority'
import { findDataFolder } from './files/dataFolder'
import { StartFailure } from './shell/startFailure'

const { env } = process
const isPackaged = process.argv.includes('--packaged')
const appRoot = fileURLToPath(new URL('../..', import.meta.url))
env.APP_ROOT = appRoot

/** For tests of the packaged manager: one address stands in for all outside services, and no window shows. */
function useStandIn(url: string): Partial<ManagerOptions> {
  const account = { enabled: false, authorizeBase: url, apiBase: url, clientId: '' }
  return {
    addresses: { originOf: () => url, countryEcho: url, ipData: url, account },
    headless: true,
    allowDebugging: true,
  }
}

// The terminal that it was started from may be closed, or the disk under its log full: the manager goes on.
for (const log of [process.stdout, process.stderr]) log.on('error', () => {})

let manager: Manager | undefined
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  // A browser that is still starting ends by itself when its host goes.
  process.on(signal, () => (manager ? manager.stop() : process.exit(1)))
}

try {
  manager = await startManager({
    userDataDir: findDataFolder(env),
    pageDir: join(appRoot, 'build', 'page'),
    devServer: env.VELMORA_DEV_SERVER || undefined,
    diagnosticPlayer: env.VELMORA_DIAGNOSTIC_PLAYER || undefined,
    isPackaged,
    packageDir: isPackaged ? join(appRoot, '..') : undefined,
    ...(env.VELMORA_STAND_IN && useStandIn(env.VELMORA_STAND_IN)),
    agentAuthority: readAgentAuthority(env),
  })
  await manager.ended
  process.exit()
} catch (cause) {
  console.error(cause instanceof StartFailure ? cause.message : cause)
  if (isPackaged && !process.stderr.isTTY) await showFailure('Velmora Manager', (cause as Error).message)
  process.exit(1)
}
