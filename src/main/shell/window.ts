/*
 * Steers one browser window over the DevTools protocol and turns what the browser and the page
 * report into the window's events. `prepare` has to come first: it installs the binding and the
 * page script, and learns the window's number, without which no size or state can be set. Reports
 * of the page arrive through the binding in `takeReport`, which hands them to the messages, the
 * listeners or the surroundings. Place and state are remembered here and refreshed by `readPlace`,
 * so `bounds` answers at once, even after the window has closed.
 */
import { EventEmitter } from 'node:events'
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import type { DevTools, DevToolsSession } from './devtools'
import { PageMessages } from './messages'
import type { PageReport } from './pageSide'
import { fillByHost, type SavedFiles } from './savedFiles'
import type { Bounds, ChosenFile, DesktopNotification, Rectangle, ShellWindow, WindowKey } from './shell'

/**
 * Commands about the window as a whole go through `devtools` with the `targetId`; those about its
 * page go through `session`.
 */
export interface WindowSurroundings {
  devtools: DevTools
  session: DevToolsSession
  targetId: string
  startAddress: string
  transferDir: string
  answer(from: ShellWindow, channel: string, args: unknown[]): unknown
  openUrl(url: string): void
  savedFiles: SavedFiles
  answerSaveDialog?(suggestedName: string): string | null | Promise<string | null>
  minimumSize?: { width: number; height: number }
}

/** While the operator drags a border, a window is left alone. */
const RESIZE_REST_MS = 300

export class BrowserWindow implements ShellWindow {
  /**
   * Stands before `firstLoad`, whose initializer already registers listeners here.
   */
  private readonly events = new EventEmitter()
  /** Resolves when the page has loaded for the first time, or never will. */
  readonly firstLoad = new Promise<void>(resolve => {
    this.events.once('loaded', resolve)
    // The time limit in `createWindows` covers only the window's appearing; without this line,
    // `open` would wait forever for a window that closes while it loads.
    this.events.once('closed', resolve)
  })
  private readonly messages: PageMessages
  private place: Bounds = { width: 0, height: 0, isMaximized: false }
  /**
   * Not a real number until `readPlace` has run once.
   */
  private windowId = 0
  private resizing?: NodeJS.Timeout
  private state: Protocol.Browser.WindowState = 'normal'

  constructor(private readonly around: WindowSurroundings) {
    const { session, transferDir } = around
    this.messages = new PageMessages(session, transferDir, (channel, args) =>
      around.answer(this, channel, args),
    )
    session.on('Page.loadEventFired', () => this.events.emit('loaded'))
    session.on('Runtime.bindingCalled', ({ payload }) => {
      this.takeReport(payload).catch(cause => console.warn('[Shell] A report of the page is lost:', cause))
    })
  }

  /** Makes the window ready for its page; the page's document is held back until then. */
  async prepare(pageScript: string, binding: string) {
    const { session } = this.around
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'), // without it the binding is lost at the next load
      session.send('Runtime.addBinding', { name: binding }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript }),
      this.readPlace(),
    ])
    // With the runtime enabled, the browser keeps every object that the page has logged.
    const tidying = setInterval(() => {
      // The first failure ends the timer, which is how it stops after the window has closed.
      session.send('Runtime.discardConsoleEntries').catch(() => clearInterval(tidying))
    }, 60_000)
    // The timer alone must not keep the host process running.
    tidying.unref()
  }

  hasClosed() {
    clearTimeout(this.resizing)
    void this.messages.dropFiles()
    this.events.emit('closed')
  }

  on(event: 'loaded' | 'focus' | 'blur' | 'closed' | 'key', listener: (key: WindowKey) => void) {
    this.events.on(event, listener)
  }

  send(channel: string, ...args: unknown[]) {
    this.messages.send(channel, args)
  }

  /** Puts into the page's local storage what another shell has changed; nothing for what was removed. */
  takeStored(changes: Record<string, string | null | undefined>) {
    this.messages.takeStored(changes)
  }

  bounds(): Bounds {
    // A copy, so that callers can't alter the remembered place.
    return { ...this.place }
  }

  async setBounds({ x: left, y: top, width, height, isMaximized }: Bounds) {
    // The protocol doesn't accept a position or size together with the maximised state, so the
    // window is made normal, then placed, and maximised last.
    await this.setState('normal')
    await this.changeWindow({ left, top, width, height })
    // Remembers the normal size before maximising, which changes only the flag: 800 × 600 with
    // `isMaximized` ends as exactly that in `bounds()`, not as the size of the screen.
    await this.readPlace()
    if (isMaximized) await this.setState('maximized')
  }

  async setState(windowState: 'normal' | 'maximized' | 'minimized') {
    await this.changeWindow({ windowState })
    await this.readPlace()
  }

  async focus() {
    await this.around.session.send('Page.bringToFront')
  }

  async reload() {
    const { session, startAddress } = this.around
    // Leads back to the address that the window was opened with, wherever the page has gone since.
    const { loaderId } = await session.send('Page.navigate', { url: startAddress })
    // Only the part after "#" differed, so the page is still the old one.
    if (!loaderId) await session.send('Page.reload')
  }

  async openDevTools() {
    await this.around.devtools.send('Target.openDevTools', { targetId: this.around.targetId })
  }

  async close() {
    await this.around.devtools.send('Target.closeTarget', { targetId: this.around.targetId })
  }

  async displays(): Promise<Rectangle[]> {
    const answer = await this.around.session.send('Emulation.getScreenInfos').catch(() => null) // older browsers
    return (answer?.screenInfos ?? []).map(({ left: x, top: y, width, height }) => ({ x, y, width, height }))
  }

  async saveFile(suggestedName: string): Promise<ChosenFile | null> {
    const { answerSaveDialog, savedFiles, devtools, session } = this.around
    if (!answerSaveDialog) return savedFiles.choose(devtools, session, suggestedName)
    const path = await answerSaveDialog(suggestedName)
    // An empty path counts as cancelled, just like null.
    return path ? fillByHost(path) : null
  }

  async notify({ title, body, icon, silent, sticky }: DesktopNotification, onClick: () => void) {
    // As JSON the texts become literals of the script, so quotes in them do no harm, and options
    // left undefined drop out. The icon travels as a data URL inside the script.
    const options = { body, silent, requireInteraction: sticky, icon: icon && (await readImage(icon)) }
    // Not awaited: `notify` resolves without waiting for the operator, and `onClick` may run much
    // later.
    const wasClicked = this.evaluate(`
      const notification = new Notification(${JSON.stringify(title)}, ${JSON.stringify(options)})
      return new Promise(resolve => {
        notification.onclick = () => resolve(true)
        notification.onclose = notification.onerror = () => resolve(false)
      })`)
    // The page may be gone before anybody reacts.
    wasClicked.then(clicked => clicked && onClick()).catch(() => {})
  }

  async evaluate(body: string): Promise<unknown> {
    // The line break after `body` keeps a closing `//` comment in it from swallowing the bracket.
    // The browser awaits the promise and sends the value itself, not a reference to it.
    const { result, exceptionDetails } = await this.around.session.send('Runtime.evaluate', {
      expression: `(async () => {${body}\n})()`,
      awaitPromise: true,
      returnByValue: true,
    })
    // A thrown error brings a description; for a thrown string or number the general text has to
    // do.
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    }
    return result.value
  }

  private async takeReport(payload: string) {
    // A report that can't be read becomes undefined and matches no branch below. Errors from
    // answering a call do reach the warning in the constructor.
    const report = await this.messages.read(payload).catch(() => undefined)
    if (report?.type === 'call') await this.messages.take(report)
    else if (report?.type === 'key') this.events.emit('key', report.key)
    else if (report?.type === 'open') this.around.openUrl(report.url)
    else if (report?.type === 'window') this.takeWindowEvent(report)
  }

  private takeWindowEvent({ event, place }: Extract<PageReport, { type: 'window' }>) {
    if (event === 'focus' || event === 'blur') this.events.emit(event)
    else if (event === 'leave') {
      // The last word on where the window stood: a closed window can't be asked any more.
      const [x, y, width, height] = place as [number, number, number, number]
      // In any other state these numbers aren't the window's normal size, so the remembered place
      // stays.
      if (this.state === 'normal') this.place = { x, y, width, height, isMaximized: false }
      void this.messages.dropFiles()
    } else {
      this.readPlace().catch(() => {})
      clearTimeout(this.resizing)
      // Each further event starts the wait anew, so the size is checked 300 ms after the last one,
      // by the place read in the meantime.
      this.resizing = setTimeout(() => this.keepMinimumSize().catch(() => {}), RESIZE_REST_MS)
    }
  }

  private async keepMinimumSize() {
    // Each side is raised by itself: with a minimum of 800 × 600, a window of 700 × 900 becomes
    // 800 × 900. Without a minimum, nothing is ever too small.
    const { width: minimumWidth, height: minimumHeight } = this.around.minimumSize ?? { width: 0, height: 0 }
    const width = Math.max(this.place.width, minimumWidth)
    const height = Math.max(this.place.height, minimumHeight)
    const isTooSmall = width > this.place.width || height > this.place.height
    if (this.state === 'normal' && isTooSmall) await this.changeWindow({ width, height })
  }

  private async readPlace() {
    const { devtools, targetId } = this.around
    const { windowId, bounds } = await devtools.send('Browser.getWindowForTarget', { targetId })
    this.windowId = windowId
    this.state = bounds.windowState ?? 'normal'
    // A maximised window reports the whole screen; its own size is the last one from before.
    if (this.state === 'maximized') this.place.isMaximized = true
    // A minimised window changes nothing here: `place` keeps its last normal size, and
    // `isMaximized` stays true if it was.
    if (this.state === 'normal') {
      const { left: x, top: y, width = 0, height = 0 } = bounds
      this.place = { x, y, width, height, isMaximized: false }
    }
  }

  private async changeWindow(bounds: Protocol.Browser.Bounds) {
    await this.around.devtools.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }
}

async function readImage(path: string): Promise<string | undefined> {
  // An unreadable image gives undefined, and the notification appears without an icon.
  const content = await readFile(path).catch(() => undefined)
  const type = extname(path) === '.ico' ? 'x-icon' : extname(path).slice(1)
  return content && `data:image/${type};base64,${content.toString('base64')}`
}
