import { EventEmitter } from 'node:events'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { startBrowser } from './browser'
import { createDetours } from './detours'
import { newTransferPath } from './messages'
import { controlNetwork } from './network'
import { buildPageScript } from './pageSide'
import { openSavedFiles } from './savedFiles'
import type { Shell, ShellOptions } from './shell'
import { createWindows } from './windows'

const BINDING = 'shellReport'

/** The browser asks the operator for each of these otherwise; the local network is where agents live. */
const PERMISSIONS = [
  'local-network-access',
  'local-network',
  'loopback-network',
  'notifications',
  'clipboard-read',
  'clipboard-write',
]

/** The origin in whose name the page asks others. */
export const pageOrigin = ({ name, devServer }: Pick<ShellOptions, 'name' | 'devServer'>) =>
  devServer ? new URL(devServer).origin : `http://${name.toLowerCase().replaceAll(' ', '-')}.localhost`

/** Starts the browser and makes everything ready for the first window. */
export async function openShell(options: ShellOptions): Promise<Shell> {
  const origin = pageOrigin(options)
  const savedFiles = await openSavedFiles(origin)
  // While one file is being saved, the browser shows nobody its request for the next one: that finds its way by name.
  const hosts = options.devServer ? {} : { [new URL(origin).hostname]: `127.0.0.1:${savedFiles.port}` }
  const browser = await startBrowser({ ...options, hosts })
  const { devtools } = browser
  const transferDir = join(browser.profileDir, 'transfer')
  const removeTransfers = () =>
    rm(transferDir, { recursive: true, force: true, maxRetries: 5 }).catch(cause =>
      console.warn('[Shell] Files on their way to the page stay:', cause),
    )
  await removeTransfers() // those of a run that was killed

  const detours = createDetours(options)
  const events = new EventEmitter()
  const answers = new Map<string, Parameters<Shell['handle']>[1]>([
    ['shell:find-socket', (_from, address: string) => detours.lead(address)],
    ['shell:store', (_from, changes: Record<string, string | null>) => options.pageStorage?.merge(changes)],
  ])
  let isQuitting = false

  const windows = createWindows({
    browser,
    transferDir,
    savedFiles,
    startAddress: new URL(options.devServer ?? origin).href,
    buildScript: () =>
      buildPageScript(BINDING, [origin], options.globals, options.pageStorage?.readIfPossible()),
    binding: BINDING,
    shell: options,
    answer(from, channel, args) {
      const answer = answers.get(channel)
      if (!answer) throw new Error(`Nothing answers "${channel}"`)
      return answer(from, ...(args as never[]))
    },
    openUrl: url => events.emit('open-url', url),
    allClosed: () => events.emit('all-closed'),
  })
  // All windows share one storage, so one of them is enough.
  const stopFollowing = options.pageStorage?.follow(changes => windows.all()[0]?.takeStored(changes))
  void devtools.closed.then(() => isQuitting || events.emit('browser-gone'))

  await Promise.all([
    controlNetwork(devtools, {
      origin,
      pageDir: options.pageDir,
      isDevServer: !!options.devServer,
      contentSecurityPolicy: options.contentSecurityPolicy,
      windowReady: windows.ready,
      detours,
      savedFiles,
    }),
    devtools.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
    ...PERMISSIONS.map(
      name =>
        devtools
          .send('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
          .catch(() => {}), // browsers know different ones of them
    ),
    devtools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
  ])

  return {
    debuggingAddress: browser.debuggingAddress,
    handle: (channel, answer) => void answers.set(channel, answer),
    on: (event: string, listener: (url: string) => void) => void events.on(event, listener),
    open: windows.open,
    windows: windows.all,
    transferPath: () => newTransferPath(transferDir),
    displays: async () => windows.all()[0]?.displays() ?? [],

    async quit() {
      isQuitting = true
      stopFollowing?.()
      await browser.quit()
      savedFiles.close()
      await removeTransfers()
    },
  }
}
