import type { PageChannels, WindowKey } from './shell'
import { createStorageKeeper } from './storageKeeper'

/** What the page reports over its binding, as JSON. */
export type PageReport =
  | { type: 'call'; id?: string; channel: string; args: unknown[] }
  /** The report itself is long: its JSON lies in this blob. */
  | { type: 'long'; blob: BlobReference }
  | { type: 'window'; event: 'focus' | 'blur' | 'resize' | 'move' | 'leave'; place: number[] }
  | { type: 'key'; key: WindowKey }
  | { type: 'open'; url: string }

/** Bytes among the arguments of a call; the host fetches them. */
export interface BlobReference {
  $blob: number
  size: number
}

/** The host's way into the page: an object under this symbol in the global scope. */
export const PORT = `globalThis[Symbol.for('shell-port')]`

interface PagePort {
  takeBlob(id: number): Blob | undefined
  /** A file input, through which the browser hands a file from disk to the page. */
  createInput(transfer: string): HTMLInputElement
  emit(channel: string, argsJson: string): void
  settle(id: string, succeeded: boolean, valueJson?: string): void
  /** Like `emit` and `settle`, with what the input of this transfer holds. */
  emitFile(transfer: string, channel: string): Promise<void>
  settleFile(transfer: string, id: string, kind: FileKind): Promise<void>
  /** Another manager has changed this in the storage that they share. */
  takeStored(changes: Record<string, string | null>): void
}

export type FileKind = 'json' | 'bytes' | 'file'

/** The script that runs in every window before the page's own code. */
export function buildPageScript(
  binding: string,
  origins: string[],
  globals: object = {},
  stored: Record<string, string | null> = {},
): string {
  // Some build tools wrap functions in calls of `__name`, which doesn't exist in the page.
  const args = [binding, origins, globals, stored].map(arg => JSON.stringify(arg)).join(', ')
  return `{ const __name = f => f; (${String(runInPage)})(${args}, ${String(createStorageKeeper)}) }`
}

/** Runs in the page as text, so it can use nothing from outside of itself. */
function runInPage(
  binding: string,
  origins: string[],
  globals: object,
  stored: Record<string, string | null>,
  createKeeper: typeof createStorageKeeper,
) {
  const page = globalThis as unknown as Record<string | symbol, unknown>
  const sendToHost = page[binding] as ((report: string) => void) | undefined
  delete page[binding]
  if (window !== top || !sendToHost || !origins.includes(location.origin)) return

  Object.assign(page, globals)

  const LONG_REPORT = 256 * 1024
  // Replies to a page that has been reloaded since must not reach its successor's calls.
  const pageId = crypto.randomUUID()
  let lastId = 0

  // Messages

  type Listener = Parameters<PageChannels['on']>[1]
  const listeners = new Map<string, Listener[]>()
  const calls = new Map<string, { resolve(value: unknown): void; reject(cause: Error): void }>()
  const blobs = new Map<number, Blob>()
  const inputs = new Map<string, HTMLInputElement>()

  function report(content: PageReport) {
    const json = JSON.stringify(content)
    if (json.length < LONG_REPORT) sendToHost!(json)
    else report({ type: 'long', blob: keepBlob(new Blob([json])) })
  }

  function keepBlob(blob: Blob): BlobReference {
    if (blob.size) blobs.set(++lastId, blob)
    return { $blob: lastId, size: blob.size }
  }

  /** Copies plain data, with references in place of bytes. A name that begins like theirs gets another "$" in front. */
  function pack(value: unknown): unknown {
    if (value instanceof Blob) return keepBlob(value)
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      return keepBlob(new Blob([value as BlobPart]))
    }
    if (typeof value === 'bigint') return { $bigint: `${value}` }
    if (Array.isArray(value)) return value.map(pack)
    if (value === null || typeof value !== 'object') return value
    return Object.fromEntries(
      Object.entries(value).map(([key, member]) => [key.startsWith('$') ? `$${key}` : key, pack(member)]),
    )
  }

  function revive(_key: string, part: { $bigint?: unknown } | null) {
    const digits = part?.$bigint
    return typeof digits === 'string' && /^-?\d+$/.test(digits) ? BigInt(digits) : part
  }
  // A look at each part takes many times as long as the rest, and long answers would halt the page.
  const parse = (json: string) => JSON.parse(json, json.includes('"$bigint"') ? revive : undefined)

  function call(channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = `${pageId}:${++lastId}`
      calls.set(id, { resolve, reject })
      report({ type: 'call', id, channel, args: args.map(pack) })
    })
  }

  function emit(channel: string, args: unknown[]) {
    for (const listener of listeners.get(channel) ?? []) {
      try {
        listener({ channel }, ...(args as never[]))
      } catch (cause) {
        reportError(cause)
      }
    }
  }

  function settle(id: string, succeeded: boolean, value: unknown) {
    const pending = calls.get(id)
    calls.delete(id)
    if (succeeded) pending?.resolve(value)
    else pending?.reject(new Error(String(value)))
  }

  function takeFile(transfer: string): File {
    const file = inputs.get(transfer)!.files![0]!
    inputs.delete(transfer)
    return file
  }

  const port: PagePort = {
    takeBlob(id) {
      const blob = blobs.get(id)
      blobs.delete(id)
      return blob
    },
    createInput(transfer) {
      const input = Object.assign(document.createElement('input'), { type: 'file' })
      inputs.set(transfer, input)
      return input
    },
    emit: (channel, argsJson) => emit(channel, parse(argsJson)),
    settle: (id, succeeded, json) => settle(id, succeeded, json && parse(json)),
    emitFile: async (transfer, channel) => emit(channel, parse(await takeFile(transfer).text())),
    async settleFile(transfer, id, kind) {
      const file = takeFile(transfer)
      if (kind === 'file') settle(id, true, file)
      else if (kind === 'json') settle(id, true, parse(await file.text()))
      else settle(id, true, new Uint8Array(await file.arrayBuffer()))
    },
    takeStored(changes) {
      for (const [key, newValue] of Object.entries(changes)) {
        const oldValue = localStorage.getItem(key)
        if (newValue === oldValue) continue
        if (newValue === null) removeItem.call(localStorage, key)
        else setItem.call(localStorage, key, newValue)
        // As the browser tells it to the other windows.
        dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue, storageArea: localStorage }))
      }
    },
  }
  Object.defineProperty(page, Symbol.for('shell-port'), { value: port })

  const releaseFile = (file: File) => report({ type: 'call', channel: 'shell:drop-file', args: [file.name] })

  page.hostIpc = {
    invoke: (channel, ...args) => call(channel, args),
    send: (channel, ...args) => report({ type: 'call', channel, args: args.map(pack) }),
    on(channel, listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
    },
    off(channel, listener) {
      const rest = [...(listeners.get(channel) ?? [])]
      const index = rest.indexOf(listener)
      if (index >= 0) rest.splice(index, 1)
      listeners.set(channel, rest)
    },
    async fileOnDisk(data) {
      const file = (await call('shell:keep-file', [data])) as File
      return { file, release: () => releaseFile(file) }
    },
    releaseFile,
    findSocket: address => call('shell:find-socket', [address]) as Promise<string>,
    whenStored: () => keeper.whenStored(),
  } satisfies PageChannels

  // Local storage, which the host keeps as well

  const keeper = createKeeper(
    key => localStorage.getItem(key),
    changes => call('shell:store', [changes]),
  )
  const { setItem, removeItem } = Storage.prototype
  function store(storage: Storage, key: string, value: string | null) {
    const isNew = storage.getItem(key) !== value
    if (value === null) removeItem.call(storage, key)
    else setItem.call(storage, key, value)
    if (isNew && storage === localStorage) void keeper.keep([key])
  }
  Storage.prototype.setItem = function (key, value) {
    store(this, `${key}`, `${value}`)
  }
  Storage.prototype.removeItem = function (key) {
    store(this, `${key}`, null)
  }
  Storage.prototype.clear = function () {
    for (const key of Object.keys(this)) this.removeItem(key)
  }
  // Only for a new window: after a reload the page's own storage knows more.
  const wasRestored = 'local-storage-restored'
  if (!sessionStorage.getItem(wasRestored)) {
    for (const [key, value] of Object.entries(stored)) store(localStorage, key, value)
    sessionStorage.setItem(wasRestored, 'true')
  }

  // The window

  function reportWindow(event: 'focus' | 'blur' | 'resize' | 'move' | 'leave') {
    report({ type: 'window', event, place: [screenX, screenY, outerWidth, outerHeight] })
  }
  addEventListener('focus', () => reportWindow('focus'))
  addEventListener('blur', () => reportWindow('blur'))
  addEventListener('resize', () => reportWindow('resize'))
  addEventListener('pagehide', () => reportWindow('leave'))
  // On Windows a minimised window stands far outside of every display.
  document.addEventListener('visibilitychange', () => reportWindow('move'))
  // No event tells that a window was moved; the pointer comes back into the page afterwards.
  addEventListener('pointerover', event => event.relatedTarget === null && reportWindow('move'))

  // Links and new windows

  window.open = url => {
    try {
      report({ type: 'open', url: new URL(url ?? '', location.href).href })
    } catch {
      // Not an address: nothing to open.
    }
    return null
  }

  function followLink(event: MouseEvent) {
    const link = event.composedPath().find(element => element instanceof HTMLAnchorElement && element.href)
    if (!(link instanceof HTMLAnchorElement) || link.hasAttribute('download') || event.button > 1) return
    const wantsWindow = event.button === 1 || event.ctrlKey || event.shiftKey || event.metaKey
    const leavesPage = link.origin !== location.origin && link.protocol !== 'javascript:'
    if (!wantsWindow && !leavesPage && link.target !== '_blank') return
    event.preventDefault()
    report({ type: 'open', url: link.href })
  }
  addEventListener('click', followLink, true)
  addEventListener('auxclick', followLink, true)

  // The browser's own keys and menu

  const browserKeys = /^(F1|F3|F5|F6|F7|F12)$/
  const browserLetters = /^[nthjpousrdewfgk]$/i

  /** Where a layout has no Latin letters, the browser goes by the place of the key. Alt may write a sign of its own. */
  const letterOf = ({ key, code, altKey }: KeyboardEvent) =>
    altKey || /^[a-z]$/i.test(key) ? key : code.replace('Key', '')

  // Before any part of the page, which may keep its keys to itself.
  function blockKey(event: KeyboardEvent) {
    const { key } = event
    const letter = event.ctrlKey || event.metaKey ? letterOf(event) : ''
    const opensDevTools = event.shiftKey && /^[ic]$/i.test(letter)
    const leavesPage = event.altKey && (key === 'ArrowLeft' || key === 'ArrowRight')
    const closesPage = event.ctrlKey && key === 'F4'
    const isBrowserKey = browserKeys.test(key) || browserLetters.test(letter)
    if (isBrowserKey || opensDevTools || leavesPage || closesPage) event.preventDefault()
  }
  addEventListener('keydown', blockKey, true)

  // After the page: what it keeps to itself, as the lock does, is not for the host.
  addEventListener('keydown', event => {
    const { key, ctrlKey, metaKey } = event
    if (key === 'F5' || key === 'F6') report({ type: 'key', key })
    if ((ctrlKey || metaKey) && /^r$/i.test(letterOf(event))) report({ type: 'key', key: 'Ctrl+R' })
  })

  // Only text needs the browser's menu: to copy, paste and correct it.
  addEventListener('contextmenu', event => {
    const target = event.composedPath()[0]
    const isField =
      target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
    if (!isField && !getSelection()?.toString()) event.preventDefault()
  })
}
