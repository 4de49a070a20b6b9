import { lookup } from 'node:dns/promises'
import { join } from 'node:path'
import type { HostMessages, NotificationRequest } from '@/bridge/channels'
import { OPERATING_REGIONS } from '@/bridge/regions'
import type { Addresses } from './outside/addresses'
import { tell, type Answers } from './channels'
import { createConnectionsFile } from './agents/connectionsFile'
import { createExternalEdits } from './agents/externalEdits'
import { makeHttpRequest } from './outside/httpProxy'
import { createIpData } from './outside/ipData'
import { findLosses } from './windows/losses'
import { showNotification } from './windows/notifications'
import { readPlayersDatabase } from './playersDatabase'
import { createRegions, type RegionSettings } from './outside/regions'
import { saveFile } from './files/saveFile'
import type { Secrets, ShellWindow } from './shell/shell'
import { createSignIn } from './signIn/signIn'
import { createStepLog } from './signIn/stepLog'
import { createTokenStore } from './signIn/tokenStore'
import { createStoredSecrets } from './files/storedSecrets'
import { SECOND, waitAtMost } from './time'
import { createWorkshopCatalogues } from './outside/workshopCatalogues'

/** A locked keyring can hold up the saving of agents; the manager still has to end. */
const QUIT_TIMEOUT_MS = 10 * SECOND

interface ServicesContext {
  userDataDir: string
  version: string
  isPackaged: boolean
  /** Path of the image that notifications bear. */
  icon: string
  addresses: Addresses
  settings: RegionSettings
  secrets: Secrets
  /** The UID of a player whose character is explained in the log when a players database is read. */
  diagnosticPlayer?: string
  /** The main window first, while it is open. */
  windows(): ShellWindow[]
  mainWindow(): ShellWindow | undefined
  isMainWindowFocused(): boolean
  /** Opens a file, a folder or an address with the desktop. */
  open(target: string): Promise<void>
}

/** What the host does for the page, apart from the windows themselves. */
export function createServices(context: ServicesContext) {
  const { userDataDir, addresses, mainWindow } = context
  const sendToMain =
    <C extends keyof HostMessages>(channel: C) =>
    (payload: HostMessages[C]) =>
      tell(mainWindow(), channel, payload)

  const storedSecrets = createStoredSecrets(context.secrets)
  const connections = createConnectionsFile(
    join(userDataDir, 'connections.json'),
    storedSecrets,
    sendToMain('connections-notice'),
  )
  const regions = createRegions(addresses, context.settings)
  const catalogues = createWorkshopCatalogues(addresses, regions)
  const findIpData = createIpData(addresses)
  const externalEdits = createExternalEdits({
    report: sendToMain('external-edit-changed'),
    reportWriting: sendToMain('external-edit-writing'),
    open: context.open,
    folder: join(userDataDir, 'external-edits'),
  })
  const signIn = createSignIn({
    config: addresses.account,
    tokens: createTokenStore(join(userDataDir, 'oauth_tokens.json'), storedSecrets),
    log: createStepLog(context.windows),
    sendStatus: sendToMain('oauth-flow-status'),
    sendTokensChanged: sendToMain('oauth-tokens-changed'),
    openAddress: context.open,
  })
  const notify = (notification: NotificationRequest) =>
    showNotification(notification, {
      window: mainWindow(),
      isFocused: context.isMainWindowFocused(),
      icon: context.icon,
    })
  /** Files that the operator saves; the manager doesn't end in the middle of one. */
  const saving = new Set<Promise<unknown>>()
  function holdQuit(saved: Promise<unknown>) {
    saving.add(saved)
    return saved.finally(() => saving.delete(saved))
  }
  let stopRefreshing = () => {}
  let stopFollowing: (() => void) | undefined
  let countryFound: Promise<void> | undefined

  const answers = {
    info: () => ({
      platform: process.platform,
      version: context.version,
      isPackaged: context.isPackaged,
    }),
    'dns-lookup': (_from, hostName) => lookup(hostName),
    ipdata: (_from, ip) => findIpData(ip),
    'connections:read'() {
      // Not earlier: until a window has asked there may be none to tell.
      stopFollowing ??= connections.follow(() =>
        context.windows().forEach(window => tell(window, 'connections-changed', {})),
      )
      return connections.read()
    },
    'connections:ask-keyring': () => context.secrets.askAgain(),
    save_file: (from, data, suggestedPath) => saveFile(from, data, suggestedPath, holdQuit),
    'make-http-request': (_from, request) => makeHttpRequest(request, addresses),
    'show-notification': (_from, notification) => notify(notification),
    dzParsePlayerDB: (_from, databaseBase64) => readPlayersDatabase(databaseBase64, context.diagnosticPlayer),
    'find-losses': () => findLosses(context.windows()),
    'reload-app': () => mainWindow()?.reload(),

    'get-operating-regions': () => OPERATING_REGIONS,
    'set-operating-region': (_from, id) => regions.setOperatingRegion(id),
    'get-content-source': () => regions.contentSource(),
    'set-content-source': (_from, hostName) => regions.setContentSource(hostName),
    async 'get-geo-country'() {
      await countryFound
      return regions.country()
    },
    requestModList: (_from, id, useCache) => catalogues.requestModList(id, useCache),
    requestModInfo: (_from, id, modId) => catalogues.requestModInfo(id, modId),
    getModInfoCache: (_from, id) => catalogues.getModInfoCache(id),
    getModDataTimestamp: (_from, id) => catalogues.getModDataTimestamp(id),
    clearModDataCache: (_from, id) => catalogues.clearModDataCache(id),

    'prepare-external-edit': (_from, sessionId, structure) => externalEdits.prepare(sessionId, structure),
    'open-external-edit-session': (_from, sessionId) => externalEdits.openSession(sessionId),
    'stop-external-edit': (_from, sessionId) => externalEdits.stop(sessionId),
    'find-left-edits': from => (from === mainWindow() ? externalEdits.findLeft() : []),

    'oauth/start-flow': () => signIn.start(),
    'oauth/get-user-info': () => signIn.getUserInfo(),
    'oauth/logout': () => signIn.signOut(),
    'oauth/has-tokens': () => signIn.hasTokens(),
    'oauth/get-enabled': () => signIn.isEnabled(),
  } satisfies Partial<Answers>

  return {
    answers,
    externalEdits,
    notify,
    writeConnections: connections.write,
    /** The update feed lies on this host; it changes with the operating region. */
    updateHost: regions.updateHost,

    /**
     * Before the first window shows. Only the region must be known by then: country and catalogues arrive while
     * the page loads.
     */
    async prepare() {
      countryFound = regions.findCountry()
      await regions.applyPersistedRegion()
      void catalogues.fill()
      stopRefreshing = catalogues.keepFresh()
    },

    /** Before the host quits. */
    async close() {
      stopRefreshing()
      stopFollowing?.()
      await waitAtMost(QUIT_TIMEOUT_MS, Promise.allSettled(saving))
      await waitAtMost(QUIT_TIMEOUT_MS, connections.whenWritten())
      await externalEdits.cleanupExternalEditSessions()
    },
  }
}
