import { EventEmitter } from 'node:events'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { startBrowser } from './browser'
import { controlNetwork } from './network'
import { buildPageScript } from './pageSide'
import type { OpenOptions, Shell, ShellOptions, ShellWindow } from './shell'
import { BrowserWindow } from './window'

const BINDING = 'shellReport'
const OPEN_TIMEOUT_MS = 30_000

/** The browser asks the operator for each of these otherwise; the local network is where agents live. */
const PERMISSIONS = [
  'local-network-access',
  'local-network',
  'loopback-network',
  'notifications',
  'clipboard-read',
  'clipboard-write',
]

/** A window that was asked for and has not appeared yet. */
interface ExpectedWindow {
  prepare?(window: ShellWindow): void
  resolve(window: BrowserWindow): void
}

export async function openShell(options: ShellOptions): Promise<Shell> {
  const browser = await startBrowser(options)
  const { devtools } = browser
  const transferDir = join(browser.profileDir, 'transfer')
  await rm(transferDir, { recursive: true, force: true }) // left behind by a run that was killed

  const origin = options.devServer
    ? new URL(options.devServer).origin
    : `http://${options.name.toLowerCase().replaceAll(' ', '-')}.localhost`
  const startAddress = new URL(options.devServer ?? origin).href
  const pageScript = buildPageScript(BINDING, [origin], options.globals)

  const events = new EventEmitter()
  const answers = new Map<string, Parameters<Shell['handle']>[1]>()
  const windows = new Map<string, BrowserWindow>() // by session
  const expected = new Map<string, ExpectedWindow>()
  let lastWindow = 0
  let isQuitting = false

  // A window's document waits until its session is prepared: the page script must come first.
  const gates = new Map<string, { opened: Promise<void>; open(): void }>()
  function gate(targetId: string) {
    let found = gates.get(targetId)
    if (!found) {
      let open = () => {}
      const opened = new Promise<void>(resolve => (open = resolve))
      gates.set(targetId, (found = { opened, open }))
    }
    return found
  }

  devtools.on('Target.attachedToTarget', async ({ sessionId, targetInfo }) => {
    const { targetId, type, url } = targetInfo
    const session = devtools.session(sessionId)
    const resume = () => session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    const number = url.startsWith(startAddress) ? new URL(url).searchParams.get('window') : null
    const request = number === null ? undefined : expected.get(number)

    if (type !== 'page' || !request) {
      // Resumed first: a popup that is closed while it waits would hang the page that opened it.
      await resume()
      if (type === 'page' && !url.startsWith('devtools:')) {
        devtools.send('Target.closeTarget', { targetId }).catch(() => {})
      }
      return
    }

    expected.delete(number!)
    const window = new BrowserWindow({
      devtools,
      session,
      targetId,
      startAddress: url,
      transferDir,
      answer(from, channel, args) {
        const answer = answers.get(channel)
        if (!answer) throw new Error(`Nothing answers "${channel}"`)
        return answer(from, ...(args as never[]))
      },
      openUrl: address => events.emit('open-url', address),
      answerSaveDialog: options.answerSaveDialog,
    })
    windows.set(sessionId, window)
    await window.prepare(pageScript, BINDING).catch(() => {}) // closed already
    request.prepare?.(window)
    request.resolve(window)
    await resume()
    gate(targetId).open()
  })

  function forget(sessionId: string) {
    const window = windows.get(sessionId)
    if (!window) return
    windows.delete(sessionId)
    window.hasClosed()
    if (!windows.size) events.emit('all-closed')
  }
  devtools.on('Target.detachedFromTarget', ({ sessionId, targetId }) => {
    if (targetId) gates.delete(targetId)
    forget(sessionId)
  })
  void devtools.closed.then(() => {
    for (const sessionId of [...windows.keys()]) forget(sessionId)
    if (!isQuitting) events.emit('browser-gone')
  })

  devtools.on('Security.certificateError', async ({ eventId, requestURL }) => {
    const { hostname, port } = new URL(requestURL)
    const host = hostname.replace(/^\[|\]$/g, '') // of an IPv6 address
    let accepted = false
    try {
      accepted = await options.acceptCertificate(host, Number(port) || 443)
    } catch (cause) {
      console.warn('[Shell] A certificate could not be checked:', cause)
    }
    const action = accepted ? 'continue' : 'cancel'
    devtools.send('Security.handleCertificateError', { eventId, action }).catch(() => {})
  })

  await Promise.all([
    controlNetwork(devtools, {
      origin,
      pageDir: options.pageDir,
      isDevServer: !!options.devServer,
      contentSecurityPolicy: options.contentSecurityPolicy,
      // A window's main frame has the id of its target; frames inside the page need not wait.
      windowReady: async (frameId, url) => {
        if (new URL(url).searchParams.has('window')) await gate(frameId).opened
      },
    }),
    devtools.send('Security.enable'),
    devtools.send('Security.setOverrideCertificateErrors', { override: true }),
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
    windows: () => [...windows.values()],

    async open({ bounds, prepare }: OpenOptions = {}) {
      const number = String(++lastWindow)
      const address = `${startAddress}?window=${number}`
      const opened = new Promise<BrowserWindow>((resolve, reject) => {
        expected.set(number, { prepare, resolve })
        setTimeout(() => reject(new Error('The browser opened no window')), OPEN_TIMEOUT_MS).unref()
      })
      // Without a screen the browser takes no addresses from a second start, and on a screen it gives the
      // windows that it is asked for here tabs and an address bar.
      if (options.headless)
        devtools.send('Target.createTarget', { url: address, newWindow: true }).catch(() => {})
      else browser.openWindow(address)

      const window = await opened
      const loaded = new Promise<void>(resolve => {
        window.on('loaded', () => resolve())
        window.on('closed', () => resolve())
      })
      if (bounds) await window.setBounds(bounds)
      await loaded
      return window
    },

    displays: async () => [...windows.values()][0]?.displays() ?? [],

    async quit() {
      isQuitting = true
      await browser.quit()
      await rm(transferDir, { recursive: true, force: true })
    },
  }
}
