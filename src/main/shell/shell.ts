/**
 * The desktop shell: real windows of an installed Chromium-family browser, driven over a pipe.
 *
 * How page and host meet: before any code of the page runs, every window has the global `hostIpc` with the
 * members of `PageChannels`. `hostIpc.invoke(channel, …)` reaches the function given to `Shell.handle`, and
 * `ShellWindow.send(channel, …)` reaches the listeners of `hostIpc.on`. The shell knows no channel by name;
 * typed members are built on `hostIpc` by an ordinary module that the page imports first.
 *
 * Arguments and replies are plain data: text, numbers, booleans, null, arrays, objects and byte arrays. Bytes
 * arrive in the page as `Uint8Array` and in the host as `Buffer`, at any depth of the arguments; a reply holds
 * bytes only as the whole reply. Both directions are fast for many megabytes.
 */
import type { Writable } from 'node:stream'

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

/** Place and size in screen coordinates; without `x` and `y` the desktop places the window. */
export interface Bounds {
  x?: number
  y?: number
  width: number
  height: number
  isMaximized: boolean
}

export interface ShellOptions {
  /** The application's name, under which the desktop groups its windows. */
  name: string
  /** The browser's own files; one running shell at a time may use the folder. */
  profileDir: string
  /** The built page, with `index.html` in it. */
  pageDir: string
  /** Address of a development server, which then replaces `pageDir`. */
  devServer?: string
  contentSecurityPolicy: string
  /** Place of the first window. */
  bounds?: Bounds
  /**
   * Names what stands in for an origin, such as "http://127.0.0.1:4000/agent": the page's requests go there, and the
   * page doesn't see it. Nothing leaves them as they are. Asked once for each origin, and again after a failure.
   */
  findDetour?(origin: string): string | undefined | Promise<string | undefined>
  /** Whether a request such as "GET /status?all" may go there; without this, all do. Sockets always go there. */
  takesDetour?(request: string): boolean
  /** Without windows on a screen, for tests. */
  headless?: boolean
  /** Whether the browser's developer tools may open now: they show and change all that the page holds. */
  allowsDevTools(): boolean
  /** Opens a debugging port beside the pipe, for tests only: any local program may use it. */
  allowDebugging?: boolean
  /** Plain values that the page finds in its global scope. */
  globals?: Record<string, unknown>
  pageStorage?: PageStorage
  /** Chooses paths in place of the operator, for tests. */
  answerSaveDialog?(suggestedName: string): string | null | Promise<string | null>
  extraArgs?: string[]
}

/**
 * Keeps the page's local storage for every start. The browser's own belongs to one profile, and so is lost to the
 * others when several shells run at once.
 */
interface PageStorage {
  /** By key; null for what was removed. Nothing when it can't be read now. */
  readIfPossible(): Record<string, string | null>
  /** Throws when the changes can't be kept. */
  merge(changes: Record<string, string | null>): void
  /** Tells what other shells have changed, until the returned function is called. */
  follow(listener: (changes: Record<string, string | null | undefined>) => void): () => void
}

export interface Shell {
  /** Where tools connect, with `allowDebugging`. */
  debuggingAddress?: string
  /** Answers a channel, for `invoke` and `send` alike. When `answer` throws, the page's request rejects. */
  handle(channel: string, answer: (from: ShellWindow, ...args: never[]) => unknown): void
  on(event: 'all-closed' | 'browser-gone', listener: () => void): void
  /** The page asked for a new window or followed a link out of the manager. Nothing opens by itself. */
  on(event: 'open-url', listener: (url: string) => void): void
  /** Resolves once the page in the new window has loaded. */
  open(options?: OpenOptions): Promise<ShellWindow>
  windows(): ShellWindow[]
  /** A path for a file that a `DiskFile` then hands to the page. */
  transferPath(): Promise<string>
  displays(): Promise<Rectangle[]>
  quit(): Promise<void>
}

export interface OpenOptions {
  /** Without it the browser decides. */
  bounds?: Bounds
  minimumSize?: { width: number; height: number }
  /** Called before the page's own code runs, so no event of the window is missed. */
  prepare?(window: ShellWindow): void
}

export interface ShellWindow {
  /** Dropped silently when the window has closed. */
  send(channel: string, ...args: unknown[]): void
  /** `loaded` comes after every completed load, a reload's too. */
  on(event: 'loaded' | 'focus' | 'blur' | 'closed', listener: () => void): void
  on(event: 'key', listener: (key: WindowKey) => void): void
  /** Place and size when not maximised; still known in `closed`. */
  bounds(): Bounds
  setBounds(bounds: Bounds): Promise<void>
  setState(state: 'normal' | 'maximized' | 'minimized'): Promise<void>
  focus(): Promise<void>
  reload(): Promise<void>
  openDevTools(): Promise<void>
  close(): Promise<void>
  /** Lets the operator choose where a file goes; null when the dialog was cancelled. */
  saveFile(suggestedName: string): Promise<ChosenFile | null>
  notify(notification: DesktopNotification, onClick: () => void): Promise<void>
  /** Runs a function body in the page and returns its plain result. */
  evaluate(body: string): Promise<unknown>
}

/** The place that the operator has chosen for a file. Use one of these soon: the browser waits. */
export interface ChosenFile {
  /**
   * Lets `write` fill the file, and resolves with its path once it is whole. An older file stays until then. Rejects when
   * `write` does, and when the file can't be saved.
   */
  fill(write: (target: Writable) => Promise<void>): Promise<string>
  /** Nothing comes. */
  drop(): Promise<void>
}

export type WindowKey = 'F5' | 'F6' | 'Ctrl+R'

export interface DesktopNotification {
  title: string
  body: string
  /** Path of an image file. */
  icon?: string
  silent?: boolean
  /** Stays until the operator closes it. */
  sticky?: boolean
}

/** The global `hostIpc` of every window. */
export interface PageChannels {
  /** Listeners get the event first, then the message's arguments. */
  on(channel: string, listener: (event: { channel: string }, ...args: never[]) => void): void
  off(channel: string, listener: (event: { channel: string }, ...args: never[]) => void): void
  send(channel: string, ...args: unknown[]): void
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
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

/** Encryption that only the operator's account can undo; see `openSecrets` in `secrets.ts`. */
export interface Secrets {
  /** False while the system's keyring is locked or missing; `encrypt` and `decrypt` reject then. */
  isAvailable(): Promise<boolean>
  /** A keyring that didn't open stays closed until this is called, since each attempt may ask the operator. */
  askAgain(): void
  encrypt(text: string): Promise<Buffer>
  decrypt(encrypted: Buffer): Promise<string>
}
