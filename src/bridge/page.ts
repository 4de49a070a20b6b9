/**
 * The page's half of the bridge: names for every channel, in the global scope of every window. Import it
 * before anything that looks for them. In a plain browser there is no host and nothing is published here.
 */
import type {
  AgentDownload,
  HostMessages,
  HttpProxyReply,
  HttpProxyRequest,
  IpData,
  Losses,
  NotificationReply,
  NotificationRequest,
  PageMessages,
  PlayersDatabase,
  RenewedKey,
  Requests,
  WorkshopCatalogEntry,
} from './channels'
import type { OperatingRegion } from './regions'

/** What a host message arrives with, beside its payload. */
interface HostEvent {
  channel: string
}

type HostListener<C extends keyof HostMessages> = (event: HostEvent, payload: HostMessages[C]) => void

/** The raw channels, as the shell places them into its windows. */
export interface HostIpc {
  invoke<C extends keyof Requests>(
    channel: C,
    ...args: Parameters<Requests[C]>
  ): Promise<ReturnType<Requests[C]>>
  send<C extends keyof PageMessages>(channel: C, ...args: Parameters<PageMessages[C]>): void
  on<C extends keyof HostMessages>(channel: C, listener: HostListener<C>): void
  off<C extends keyof HostMessages>(channel: C, listener: HostListener<C>): void
  /**
   * The same bytes as a file on disk. Forms that upload more than about a megabyte need it: the browser copies
   * contents that lie in memory several times. Files that the operator picked lie on disk already. Call
   * `release` when the upload has ended.
   */
  fileOnDisk(data: Blob): Promise<{ file: File; release(): void }>
  /** Ends the use of a file that the host has answered with. It can't be read any more. */
  releaseFile(file: File): void
  /** Where to open a socket to this address: other requests are led there unseen, sockets have to ask. */
  findSocket(address: string): Promise<string>
  /** Resolves once everything that the page has put into its local storage is kept, and rejects when it can't be. */
  whenStored(): Promise<void>
}

/**
 * Host services that browser mode replaces with its own. An empty result differs between the two: callers
 * take false, null and an empty list alike.
 */
export interface HostFunctions {
  ipdata(ip: string): Promise<IpData | false | null>
  /** Serves the cached list unless `useCache` is false. */
  requestModList(catalogueId: string, useCache?: boolean): Promise<WorkshopCatalogEntry[]>
  requestModInfo(catalogueId: string, modId: string | number): Promise<WorkshopCatalogEntry | null>
  getModInfoCache(catalogueId: string): Promise<Record<string, WorkshopCatalogEntry> | null>
  getModDataTimestamp(catalogueId: string): Promise<number | null>
  clearModDataCache(catalogueId: string): Promise<unknown>
  getContentSource(): Promise<string>
  setContentSource(hostName: string): Promise<ReturnType<Requests['set-content-source']>>
  getGeoCountry(): Promise<string | null>
  setOperatingRegion(regionId: string): Promise<{ success: true } | { success: false; error: string }>
  getOperatingRegions(): Promise<readonly OperatingRegion[]>
  /** Why nothing was reached at an HTTPS address: true when something answers there, but nothing to trust. */
  isDistrusted(url: string): Promise<boolean>
  /** Both keys of an agent that shows another one than before, for the operator to compare. */
  findRenewedKey(url: string): Promise<RenewedKey | null>
  /** From now on the agent is known by the key that it shows. */
  trustAgentKey(url: string, shownKey: string): Promise<void>
  /** Desktop only. */
  dzParsePlayerDB?(databaseBase64: string): Promise<PlayersDatabase | false>
  /** Desktop only. */
  showNotification?(notification: NotificationRequest): Promise<NotificationReply>
}

export interface HostWeb {
  /** An HTTPS request that the host makes for the page. Rejects when it can't be made. */
  fetch(request: HttpProxyRequest): Promise<HttpProxyReply>
}

export type DesktopApi = ReturnType<typeof createDesktopApi>

declare global {
  /** Absent in browser mode. Page code uses the named members of `desktopAPI`. */
  var hostIpc: HostIpc | undefined
  /** Absent in browser mode. */
  var desktopAPI: DesktopApi | undefined
  var exfunctions: HostFunctions
  var web: HostWeb
  /** The host asks each window by it. Absent until the page has started. */
  var lossesOfWindow: (() => Losses) | undefined
}

function createDesktopApi(ipc: HostIpc) {
  /** Every registration has a function of its own, so ending one leaves the others, even of the same callback. */
  function listen<C extends keyof HostMessages>(channel: C, listener: HostListener<C>) {
    const registered: HostListener<C> = (event, payload) => listener(event, payload)
    ipc.on(channel, registered)
    return () => ipc.off(channel, registered)
  }

  function listenToPayload<C extends keyof HostMessages>(
    channel: C,
    callback: (payload: HostMessages[C]) => void,
  ) {
    return listen(channel, (_event, payload) => callback(payload))
  }

  return {
    info: () => ipc.invoke('info'),
    onUpdateEvent: (listener: HostListener<'update_event'>) => listen('update_event', listener),
    onDebugConsoleRequest: (listener: HostListener<'toggle_debug'>) => listen('toggle_debug', listener),
    openFileViewer: (...args: Parameters<Requests['open-file-viewer']>) =>
      ipc.invoke('open-file-viewer', ...args),
    findViewedAgent: () => ipc.invoke('find-viewed-agent'),
    /** Calls back once, with the first payload. */
    onFileViewerInit(callback: (payload: HostMessages['file-viewer-init']) => void): void {
      const stop = listenToPayload('file-viewer-init', payload => {
        stop()
        callback(payload)
      })
    },
    findLosses: () => ipc.invoke('find-losses'),
    installUpdate: () => ipc.send('install_update'),
    checkForUpdate: () => ipc.send('check_for_update'),
    checkForUpdatesAdHoc: () => ipc.invoke('updater:check-adhoc'),
    downloadUpdate: () => ipc.send('download_update'),
    reloadApp: () => ipc.send('reload-app'),
    saveFile: (...args: Parameters<Requests['save_file']>) => ipc.invoke('save_file', ...args),
    chooseDownloadPlace: (...args: Parameters<Requests['choose-download-place']>) =>
      ipc.invoke('choose-download-place', ...args),
    saveAgentFile: (...args: Parameters<Requests['save-agent-file']>) =>
      ipc.invoke('save-agent-file', ...args),
    takeAgentFile: (download: AgentDownload) => ipc.invoke('take-agent-file', download),
    forgetDownloadPlace: (place: string) => ipc.send('forget-download-place', place),
    cancelTransfer: (id: string) => ipc.send('cancel-transfer', id),
    onTransferProgress: (callback: (progress: HostMessages['transfer-progress']) => void) =>
      listenToPayload('transfer-progress', callback),
    prepareExternalEdit: (...args: Parameters<Requests['prepare-external-edit']>) =>
      ipc.invoke('prepare-external-edit', ...args),
    editAgentFile: (...args: Parameters<Requests['edit-agent-file']>) =>
      ipc.invoke('edit-agent-file', ...args),
    readEditedFile: (...args: Parameters<Requests['read-edited-file']>) =>
      ipc.invoke('read-edited-file', ...args),
    findUntoldEdits: (sessionId: string) => ipc.invoke('find-untold-edits', sessionId),
    confirmEditSynced: (...args: Parameters<Requests['confirm-edit-synced']>) =>
      ipc.invoke('confirm-edit-synced', ...args),
    openExternalEditSession: (sessionId: string) => ipc.invoke('open-external-edit-session', sessionId),
    stopExternalEdit: (sessionId: string) => ipc.invoke('stop-external-edit', sessionId),
    findLeftEdits: () => ipc.invoke('find-left-edits'),
    onExternalEditChanged: (callback: (change: HostMessages['external-edit-changed']) => void) =>
      listenToPayload('external-edit-changed', callback),
    onExternalEditWriting: (callback: (writing: HostMessages['external-edit-writing']) => void) =>
      listenToPayload('external-edit-writing', callback),
    connectionsPersist: {
      read: () => ipc.invoke('connections:read'),
      write: (...args: Parameters<Requests['connections:write']>) => ipc.invoke('connections:write', ...args),
      askKeyring: () => ipc.invoke('connections:ask-keyring'),
      onChanged: (callback: () => void) => listenToPayload('connections-changed', callback),
      onNotice: (callback: (notice: HostMessages['connections-notice']) => void) =>
        listenToPayload('connections-notice', callback),
    },
    appSettings: {
      get: () => ipc.invoke('app-settings:get'),
      set: (...args: Parameters<Requests['app-settings:set']>) => ipc.invoke('app-settings:set', ...args),
      getKey: (...args: Parameters<Requests['app-settings:get-key']>) =>
        ipc.invoke('app-settings:get-key', ...args),
      setKey: (...args: Parameters<Requests['app-settings:set-key']>) =>
        ipc.invoke('app-settings:set-key', ...args),
    },
    enableDevFunctions: () => ipc.send('enable_dev_functions'),
    dnsLookup: (hostName: string) => ipc.invoke('dns-lookup', hostName),
    startOAuthFlow: () => ipc.invoke('oauth/start-flow'),
    getOAuthUserInfo: () => ipc.invoke('oauth/get-user-info'),
    oauthLogout: () => ipc.invoke('oauth/logout'),
    oauthHasTokens: () => ipc.invoke('oauth/has-tokens'),
    oauthGetEnabled: () => ipc.invoke('oauth/get-enabled'),
    onOAuthTokensChanged: (callback: (change: HostMessages['oauth-tokens-changed']) => void) =>
      listenToPayload('oauth-tokens-changed', callback),
    onOAuthFlowStatus: (callback: (status: HostMessages['oauth-flow-status']) => void) =>
      listenToPayload('oauth-flow-status', callback),
  }
}

function createHostFunctions(ipc: HostIpc): Required<HostFunctions> {
  return {
    ipdata: ip => ipc.invoke('ipdata', ip),
    requestModList: (catalogueId, useCache = true) => ipc.invoke('requestModList', catalogueId, useCache),
    requestModInfo: (catalogueId, modId) => ipc.invoke('requestModInfo', catalogueId, modId),
    getModInfoCache: catalogueId => ipc.invoke('getModInfoCache', catalogueId),
    getModDataTimestamp: catalogueId => ipc.invoke('getModDataTimestamp', catalogueId),
    clearModDataCache: catalogueId => ipc.invoke('clearModDataCache', catalogueId),
    isDistrusted: url => ipc.invoke('is-distrusted', url),
    findRenewedKey: url => ipc.invoke('find-renewed-key', url),
    trustAgentKey: (url, shownKey) => ipc.invoke('trust-agent-key', url, shownKey),
    dzParsePlayerDB: databaseBase64 => ipc.invoke('dzParsePlayerDB', databaseBase64),
    showNotification: notification => ipc.invoke('show-notification', notification),
    getContentSource: () => ipc.invoke('get-content-source'),
    setContentSource: hostName => ipc.invoke('set-content-source', hostName),
    getGeoCountry: () => ipc.invoke('get-geo-country'),
    setOperatingRegion: regionId => ipc.invoke('set-operating-region', regionId),
    getOperatingRegions: () => ipc.invoke('get-operating-regions'),
  }
}

export function createPageBridge(ipc: HostIpc) {
  return {
    desktopAPI: createDesktopApi(ipc),
    exfunctions: createHostFunctions(ipc),
    web: { fetch: request => ipc.invoke('make-http-request', request) } satisfies HostWeb,
  }
}

if (globalThis.hostIpc) Object.assign(globalThis, createPageBridge(globalThis.hostIpc))
