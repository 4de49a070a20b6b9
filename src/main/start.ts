import { release } from 'node:os'
import { join } from 'node:path'
import { version } from '../../package.json'
import { hostAddresses, type Addresses } from './outside/addresses'
import { createAgentCertificates, type AgentAuthority } from './agents/agentCertificates'
import { createAgentTransfers } from './agents/agentTransfers'
import { createAgentFiles } from './agents/agentFiles'
import { createAgentRelays, isForAgent } from './agents/agentRelays'
import { createAppSettings } from './files/appSettings'
import { answerChannels, tell } from './channels'
import { buildContentSecurityPolicy } from './windows/contentSecurityPolicy'
import { createFileViewers } from './windows/fileViewers'
import { createMainWindow } from './windows/mainWindow'
import { openDataFolder } from './files/dataFolder'
import { openLink } from './windows/openLink'
import { recogniseOutsideServices } from './outside/outsideServices'
import { createServices } from './services'
import { openRecordFile } from './files/recordFile'
import { openShell, pageOrigin } from './shell/openShell'
import { openWithDesktop } from './shell/openWithDesktop'
import { claimProfile } from './shell/profiles'
import { openSecrets } from './shell/secrets'
import type { Secrets, Shell, ShellOptions, ShellWindow } from './shell/shell'
import { openInstallation } from './updates/installation'
import { createUpdates } from './updates/updates'
import { restoreBounds } from './windows/windowBounds'

export interface ManagerOptions extends Pick<
  ShellOptions,
  'headless' | 'allowDebugging' | 'answerSaveDialog' | 'extraArgs' | 'globals'
> {
  /** Settings, saved agents and the browser's profile. Several managers may share it. */
  userDataDir: string
  /** The built page. */
  pageDir: string
  /** Address of a development server that stands in for the built page. */
  devServer?: string
  isPackaged?: boolean
  /** The folder of the packaged manager; without it the manager can't update itself. */
  packageDir?: string
  agentAuthority?: AgentAuthority
  /** Outside services of the host; the page's own are the global `outsideAddressOverrides`. */
  addresses?: Addresses
  secrets?: Secrets
  /** Explained in the log when a players database is read. */
  diagnosticPlayer?: string
  /** Opens files, folders and addresses outside of the manager. */
  openOutside?(target: string): Promise<void>
}

export interface Manager {
  shell: Shell
  mainWindow(): ShellWindow | undefined
  /** Resolves once everything has ended: after `stop`, the last window's closing or the browser's end. */
  ended: Promise<void>
  stop(): Promise<void>
}

const NAME = 'Velmora Manager'

/** Starts the host process; resolves once the main window has loaded its page. */
export async function startManager(options: ManagerOptions): Promise<Manager> {
  const { userDataDir, pageDir, devServer, isPackaged = false, openOutside = openWithDesktop } = options
  await openDataFolder(userDataDir)

  const addresses = options.addresses ?? hostAddresses(isPackaged)
  const settings = createAppSettings(join(userDataDir, 'app-settings.json'))
  const certificates = createAgentCertificates({
    path: join(userDataDir, 'agent-keys.json'),
    authority: options.agentAuthority ?? { organisation: 'Torvex Velmora' },
    isOutsideService: recogniseOutsideServices(addresses),
  })
  const fileViewers = createFileViewers()
  const mainWindow = createMainWindow({
    settings,
    isPackaged,
    isDevServer: !!devServer,
    hasScreen: !options.headless,
  })
  const services = createServices({
    userDataDir,
    version,
    isPackaged,
    icon: join(pageDir, 'favicon.ico'),
    addresses,
    settings,
    diagnosticPlayer: options.diagnosticPlayer,
    secrets: options.secrets ?? openSecrets(NAME),
    windows: () => shell.windows(),
    mainWindow: mainWindow.current,
    isMainWindowFocused: mainWindow.isFocused,
    open: openOutside,
  })

  const installation = options.packageDir ? openInstallation(options.packageDir) : undefined
  let isRestarting = false
  const updates = createUpdates({
    version,
    installation,
    addresses,
    updateHost: services.updateHost,
    send: event => tell(mainWindow.current(), 'update_event', event),
    announce: body => void services.notify({ body, ignoreFocus: true }),
    restart() {
      isRestarting = true
      void stop()
    },
  })
  await installation?.claim()

  // The browser starts while the region is made ready.
  const prepared = services.prepare()
  const profile = await claimProfile(join(userDataDir, 'browser'))
  const relays = createAgentRelays({
    request: certificates.request,
    pageOrigin: pageOrigin({ name: NAME, devServer }),
  })
  const shell = await openShell({
    ...options,
    name: NAME,
    profileDir: profile.dir,
    contentSecurityPolicy: buildContentSecurityPolicy(addresses),
    bounds: restoreBounds(settings.readKnownAppSettings().windowBounds),
    findDetour: relays.findWay,
    // Nobody can forge the certificates of a named authority, and a company's own webhook receivers have them too.
    takesDetour: request => !!options.agentAuthority?.certificates || isForAgent(request),
    allowsDevTools: mainWindow.allowsDevTools,
    pageStorage: openRecordFile(
      join(userDataDir, 'page-storage.json'),
      "The settings of the page can't be read:",
    ),
    // Drawing with the graphics card fails on Windows 7.
    extraArgs: [...(release().startsWith('6.1') ? ['--disable-gpu'] : []), ...(options.extraArgs ?? [])],
  })

  const downloads = createAgentTransfers({
    request: certificates.request,
    report: progress => shell.windows().forEach(window => tell(window, 'transfer-progress', progress)),
  })

  answerChannels(shell, {
    ...settings.answers,
    ...services.answers,
    ...updates.answers,
    ...createAgentFiles({
      downloads,
      externalEdits: services.externalEdits,
      transferPath: shell.transferPath,
    }),
    async 'connections:write'(_from, connections) {
      await services.writeConnections(connections)
      await certificates.keepOnly(connections.map(connection => connection.url))
    },
    'is-distrusted': (_from, url) => certificates.isDistrusted(url),
    'find-renewed-key': (_from, url) => certificates.findRenewedKey(url),
    'trust-agent-key': (_from, url, key) => certificates.trustKey(url, key),
    'open-file-viewer': (_from, payload) => fileViewers.open(shell, payload),
    'find-viewed-agent': fileViewers.findAgent,
    enable_dev_functions: () => mainWindow.enableDevFunctions(),
  })

  async function end() {
    updates.close()
    downloads.close()
    await services.close()
    await shell.quit()
    relays.close()
    await profile.release()
    if (isRestarting) installation?.launch()
  }
  let ending: Promise<void> | undefined
  let hasEnded = () => {}
  const ended = new Promise<void>(resolve => (hasEnded = resolve))
  const stop = () => (ending ??= end().finally(hasEnded))

  shell.on('open-url', url => openLink(url, openOutside))
  let wasClosed = false
  shell.on('all-closed', () => {
    wasClosed = true
    void stop()
  })
  shell.on('browser-gone', () => {
    console.error('The browser that shows the windows has ended.')
    void stop()
  })

  await prepared
  await mainWindow.open(shell).catch(cause => {
    if (!wasClosed) throw cause // otherwise the operator closed it before it had loaded
  })
  return { shell, mainWindow: mainWindow.current, ended, stop }
}
