import type { Browser } from './browser'
import type { OpenOptions, ShellOptions, ShellWindow } from './shell'
import { StartFailure } from './startFailure'
import { BrowserWindow, type WindowSurroundings } from './window'

const OPEN_TIMEOUT_MS = 30_000

interface WindowsOptions extends Pick<
  WindowSurroundings,
  'answer' | 'openUrl' | 'transferDir' | 'savedFiles'
> {
  browser: Browser
  startAddress: string
  /** The script that runs in a new window before the page's own code. It finds the binding in the global scope. */
  buildScript(): string
  binding: string
  shell: ShellOptions
  allClosed(): void
}

/** A window that was asked for and has not appeared yet. */
interface ExpectedWindow extends OpenOptions {
  appeared(window: BrowserWindow): void
}

/** Opens windows and follows them. Any page that nobody asked for is closed at once. */
export function createWindows({
  browser,
  startAddress,
  buildScript,
  binding,
  shell,
  ...around
}: WindowsOptions) {
  const { devtools } = browser
  const windows = new Map<string, BrowserWindow>() // by session
  const expected = new Map<string, ExpectedWindow>() // by the number in the address
  const gates = new Map<string, Gate>() // by target
  let lastNumber = 0

  function gate(targetId: string): Gate {
    const found = gates.get(targetId) ?? createGate()
    gates.set(targetId, found)
    return found
  }

  function expectedAt(url: string): ExpectedWindow | undefined {
    const number = url.startsWith(startAddress) ? new URL(url).searchParams.get('window') : null
    const request = expected.get(number ?? '')
    expected.delete(number ?? '')
    return request
  }

  devtools.on('Target.attachedToTarget', async ({ sessionId, targetInfo: { targetId, type, url } }) => {
    const session = devtools.session(sessionId)
    const resume = () => session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    const request = type === 'page' ? expectedAt(url) : undefined
    if (request) {
      const { answerSaveDialog } = shell
      const { minimumSize } = request
      const window = new BrowserWindow({
        ...around,
        devtools,
        session,
        targetId,
        startAddress: url,
        answerSaveDialog,
        minimumSize,
      })
      windows.set(sessionId, window)
      await window.prepare(buildScript(), binding).catch(() => {}) // closed already
      request.prepare?.(window)
      request.appeared(window)
      await resume()
      gate(targetId).open()
      return
    }
    // Resumed first: a popup that is closed while it waits would hang the page that opened it.
    await resume()
    // The developer tools are no page to the browser until they have loaded.
    const isUnwanted = url.startsWith('devtools:') ? !shell.allowsDevTools() : type === 'page'
    if (isUnwanted) {
      devtools.send('Target.closeTarget', { targetId }).catch(() => {})
    }
  })

  function forget(sessionId: string) {
    const window = windows.get(sessionId)
    if (!window) return
    windows.delete(sessionId)
    window.hasClosed()
    if (!windows.size) around.allClosed()
  }
  devtools.on('Target.detachedFromTarget', ({ sessionId, targetId }) => {
    if (targetId) gates.delete(targetId)
    forget(sessionId)
  })
  void devtools.closed.then(() => [...windows.keys()].forEach(forget))

  return {
    all: () => [...windows.values()],

    /**
     * A window's document waits until the page script is in place. A main frame has the id of its target;
     * frames inside the page need not wait.
     */
    async ready(frameId: string, url: string) {
      if (new URL(url).searchParams.has('window')) await gate(frameId).opened
    },

    async open(options: OpenOptions = {}): Promise<ShellWindow> {
      const number = String(++lastNumber)
      const address = `${startAddress}?window=${number}`
      const opened = new Promise<BrowserWindow>((appeared, reject) => {
        expected.set(number, { ...options, appeared })
        const fail = () => reject(new StartFailure('The browser has started but opens no window.'))
        setTimeout(fail, OPEN_TIMEOUT_MS).unref()
        void devtools.closed.then(fail)
      })
      // Without a screen the browser takes no addresses from a second start, and on a screen it gives the
      // windows that it is asked for here tabs and an address bar.
      if (shell.headless)
        devtools.send('Target.createTarget', { url: address, newWindow: true }).catch(() => {})
      else browser.openWindow(address)

      const window = await opened
      if (options.bounds) await window.setBounds(options.bounds)
      await window.firstLoad
      return window
    },
  }
}

interface Gate {
  opened: Promise<void>
  open(): void
}

function createGate(): Gate {
  let open = () => {}
  const opened = new Promise<void>(resolve => (open = resolve))
  return { opened, open }
}
