/**
 * Everything that page and host say to each other, by channel name. Both halves are checked against these
 * three tables. What crosses is copied: texts, numbers, booleans, null, lists, plain objects, byte arrays.
 */
import type { OperatingRegion } from './regions'

/** The page asks, the host answers once. A handler that throws makes the question reject with its message. */
export interface Requests {
  info: () => HostInfo
  /** Rejects when the name does not resolve. */
  'dns-lookup': (hostName: string) => ResolvedAddress
  ipdata: (ip: string) => IpData | false
  /** True when something answers at this HTTPS address, but no connection to trust comes about. */
  'is-distrusted': (url: string) => boolean
  /** Both keys of an agent that shows another one than before, for the operator to compare. */
  'find-renewed-key': (url: string) => RenewedKey | null
  /** From now on the agent is known by this key. */
  'trust-agent-key': (url: string, shownKey: string) => void
  /** Rejects when the list exists but can't be read now; then it must not be written either. */
  'connections:read': () => StoredConnection[]
  'connections:write': (connections: StoredConnection[]) => void
  /** The next reading asks a keyring that was locked or missing once more. */
  'connections:ask-keyring': () => void
  save_file: (data: FileData, suggestedPath: string) => SaveFileReply
  /** The operator chooses where downloads go. Answers the name by which the host knows the place; null when cancelled. */
  'choose-download-place': (suggestedName: string, isFolder: boolean) => string | null
  /** Fetches a file of an agent to a chosen place. In a folder it never replaces another one. */
  'save-agent-file': (download: AgentDownload, place: string, name: string) => SaveFileReply
  /** Fetches a file of an agent for the page, which has to release it. Rejects when it doesn't come whole. */
  'take-agent-file': (download: AgentDownload) => File
  'make-http-request': (request: HttpProxyRequest) => HttpProxyReply
  'show-notification': (notification: NotificationRequest) => NotificationReply
  dzParsePlayerDB: (databaseBase64: string) => PlayersDatabase | false

  'app-settings:get': () => AppSettings
  'app-settings:set': (changes: AppSettings) => true
  'app-settings:get-key': <K extends keyof AppSettings>(key: K) => AppSettings[K] | null
  'app-settings:set-key': <K extends keyof AppSettings>(key: K, value: AppSettings[K]) => true
  /** Answers once the new window has loaded. */
  'open-file-viewer': (payload: FileViewerPayload) => void
  /** The agent whose file the asking window was opened for; null for the manager itself. */
  'find-viewed-agent': () => string | null

  'get-operating-regions': () => readonly OperatingRegion[]
  'set-operating-region': (regionId: string) => OperatingRegionReply
  'get-content-source': () => string
  'set-content-source': (hostName: string) => ContentSourceReply
  'get-geo-country': () => string | null
  requestModList: (catalogueId: string, useCache: boolean) => WorkshopCatalogEntry[]
  requestModInfo: (catalogueId: string, modId: string | number) => WorkshopCatalogEntry | null
  getModInfoCache: (catalogueId: string) => Record<string, WorkshopCatalogEntry> | null
  /** Milliseconds since 1970. */
  getModDataTimestamp: (catalogueId: string) => number | null
  clearModDataCache: (catalogueId: string) => void

  'updater:check-adhoc': () => AdHocUpdateCheckReply
  /** What would be lost if the manager ended now, in any of its windows. Waits for those that are busy. */
  'find-losses': () => Losses

  'prepare-external-edit': (
    sessionId: string,
    structure: ExternalEditStructure | null,
  ) => { basePath: string }
  /** Fetches a file of an agent into the session's folder, and tells from then on when the operator has changed it. */
  'edit-agent-file': (
    download: AgentDownload,
    sessionId: string,
    relativePath: string,
    options: ExternalFileOptions,
  ) => SaveFileReply
  /** An edited file as it is now. The page has to release it. */
  'read-edited-file': (sessionId: string, relativePath: string) => File
  /** What was saved in the last moment and not yet told. Ask before the session is stopped. */
  'find-untold-edits': (sessionId: string) => ExternalEditChange[]
  /** The server has what was read last; before that, the copy here is never deleted. */
  'confirm-edit-synced': (sessionId: string, relativePath: string) => void
  'open-external-edit-session': (sessionId: string) => Outcome
  /** Names the copies that stay on this computer because the server doesn't have what is in them. */
  'stop-external-edit': (sessionId: string) => { success: true; left: string[] }
  /** Such copies of earlier runs, for the main window. Its page asks when it starts, since this ends all sessions. */
  'find-left-edits': () => string[]

  /** Answers once the browser was asked to open. */
  'oauth/start-flow': () => void
  'oauth/get-user-info': () => AccountUserInfo
  'oauth/logout': () => void
  'oauth/has-tokens': () => boolean
  'oauth/get-enabled': () => boolean
}

/** The page tells the host; no answer comes back. */
export interface PageMessages {
  enable_dev_functions: () => void
  'reload-app': () => void
  'cancel-transfer': (id: string) => void
  /** Nothing comes to a place that was chosen for a download. */
  'forget-download-place': (place: string) => void
  check_for_update: () => void
  download_update: () => void
  install_update: () => void
}

/** The host tells a window. */
export interface HostMessages {
  /** The host's local date and time, after every load of the main window. */
  'main-process-message': string
  toggle_debug: Record<string, never>
  /** The saved agents were written, by this manager or another one. */
  'connections-changed': Record<string, never>
  'connections-notice': SavedListNotice
  'file-viewer-init': FileViewerPayload
  update_event: UpdateEvent
  'external-edit-changed': ExternalEditChange
  'external-edit-writing': ExternalEditWriting
  'transfer-progress': TransferProgress
  'oauth-flow-status': OAuthFlowStatus
  'oauth-tokens-changed': { hasTokens: boolean }
}

export type Outcome = { success: true } | { success: false; error: string }

export interface HostInfo {
  /** "win32", "linux", "darwin" and the like. */
  platform: string
  version: string
  isPackaged: boolean
}

interface ResolvedAddress {
  address: string
  family: number
}

/** What a gateway says about the certificate of an agent. */
export interface CertificateJudgement {
  isDistrusted: boolean
  renewedKey: RenewedKey | null
}

/** SHA-256 hashes of public keys, in Base64. */
export interface RenewedKey {
  known: string
  shown: string
}

export interface IpData {
  as: { string?: string; org?: string; isp?: string }
  country_code?: string
}

/** One entry of the saved agent list. */
export interface SavedConnection {
  /** The agent label, unique in the list. */
  name: string
  /** "ws:" or "wss:", with the path "/ws". */
  url: string
  username: string
  /** Empty when the stored password can't be decrypted; the stored text stays until a new one is set. */
  password: string
  /** The password is empty because the system's keyring is locked or missing. Never stored. */
  isKeyringLocked?: boolean
  displayName: string
  /** Position in the list. */
  hierarchy: number
  autoConnect: boolean
}

/** A saved entry as it lies in the file: older ones lack the later fields. */
export type StoredConnection = Pick<SavedConnection, 'name' | 'url' | 'username' | 'password'> &
  Partial<SavedConnection>

/** What the operator has to know about how the list is kept. */
export type SavedListNotice =
  | { notice: 'damaged'; keptAs: string }
  /** Passwords were stored without a keyring to encrypt them. */
  | { notice: 'unencrypted' }

/** A list of numbers holds one byte each. */
export type FileData = Uint8Array | string | number[]

export type SaveFileReply = Outcome | { success: false; canceled: true }

/** A token that an agent has given for one file, and what is needed to redeem it. */
export interface AgentDownload {
  /** Names the transfer in its progress, and to cancel it. */
  id: string
  /** The root of the agent's HTTP side. */
  statusURL: string
  username: string
  password: string
  token: string
}

export interface TransferProgress {
  id: string
  bytes: number
  /** Missing when the agent doesn't tell. */
  total?: number
}

export interface HttpProxyRequest {
  hostname: string
  /** 443 when absent. */
  port?: number
  path?: string
  /** GET when absent. */
  method?: string
  headers?: Record<string, string>
  body?: string | Uint8Array
}

export interface HttpProxyReply {
  statusCode: number
  /** Names in lower case. */
  headers: Record<string, string | string[] | undefined>
  body: string
}

export interface NotificationRequest {
  /** Not shown: every notification bears the application's name. */
  title?: string
  body?: string
  icon?: string
  silent?: boolean
  urgency?: 'low' | 'normal' | 'critical'
  timeoutType?: 'default' | 'never'
  /** Show it although the operator is looking at the main window. */
  ignoreFocus?: boolean
}

export type NotificationReply =
  { success: true; shown: true } | { success: true; shown: false; reason: 'Window is focused' }

export interface PlayersDatabase {
  /** By column; a blob is the list of its byte values. */
  rows: Record<string, string | number | number[] | null>[]
}

export interface WindowBounds {
  x?: number
  y?: number
  width?: number
  height?: number
  isMaximized?: boolean
}

/** The host's own settings file. The page keeps its settings in local storage. */
export interface AppSettings {
  windowBounds?: WindowBounds
  operatingRegion?: string | null
  setupCompleted?: boolean
}

/** What a file viewer window shows. It reaches the agent by the list of saved ones. */
export interface FileViewerPayload {
  agent: string
  server: string
  filePath: string
  /** A plain copy of the server record. */
  serverData: object
}

export type OperatingRegionReply =
  | { success: true; region: Pick<OperatingRegion, 'id' | 'contentSource' | 'updateHost'> }
  | { success: false; error: string }

export type ContentSourceReply = { success: true; domain: string } | { success: false; error: string }

/** A mod in one of the maker's catalogues. */
export interface WorkshopCatalogEntry {
  id: string | number
  title?: string
  /** The current version. */
  v?: string
  /** When the catalogue last looked for an update, as ISO 8601. */
  updated?: string
  /** In place of `title` and `v` for Arma Reforger. */
  name?: string
  version?: string
  [field: string]: unknown
}

export interface ReleaseInfo {
  version: string
  [field: string]: unknown
}

export type UpdateEvent =
  | { event: 'querying' }
  | { event: 'available' | 'none-available' | 'downloaded'; update: ReleaseInfo }
  | { event: 'progress'; progress: { percent: number } }
  | { event: 'error'; error: { message: string } }

export interface Losses {
  /** Something isn't saved. */
  edits: boolean
  /** Something is under way that ends with its window. */
  work: boolean
}

export type AdHocUpdateCheckReply =
  | { ok: true; currentVersion: string; isUpdateAvailable: boolean; availableVersion: string | null }
  | { ok: false; error: string }
  | { ok: false; skipped: true; reason: string }

/** Paths relative to the session's folder. */
export interface ExternalEditStructure {
  dirs: string[]
  files: string[]
}

export interface ExternalFileOptions {
  /** Open it with the program that the desktop has for it. */
  open?: boolean
  /** Let the operator choose the program. */
  openWith?: boolean
}

export interface ExternalEditChange {
  sessionId: string
  /** As the page has named it. */
  relativePath: string
}

/** Another program is writing a file of the session, or has done so: a change was told before, if there is one. */
export interface ExternalEditWriting {
  sessionId: string
  isWriting: boolean
}

export interface AccountUserInfo {
  account?: unknown
  [field: string]: unknown
}

export interface OAuthFlowStatus {
  status: 'waiting' | 'success' | 'error'
  /** Only with "error". */
  message?: string
}
