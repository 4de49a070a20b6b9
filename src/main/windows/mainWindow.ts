import type { AppSettingsFile } from '../files/appSettings'
import { tell } from '../channels'
import type { Shell, ShellWindow, WindowKey } from '../shell/shell'
import { isOnDisplay, restoreBounds } from './windowBounds'

/** Desktops show a new window before they let it take the focus. */
const FOCUS_AGAIN_MS = 200

interface MainWindowOptions {
  settings: AppSettingsFile
  isPackaged: boolean
  /** Opens the developer tools together with the window. */
  isDevServer: boolean
  /** False in tests without windows. */
  hasScreen: boolean
}

/** The one window that holds the manager; file viewers are windows beside it. */
export function createMainWindow({ settings, isPackaged, isDevServer, hasScreen }: MainWindowOptions) {
  let current: ShellWindow | undefined
  let isFocused = true
  let devFunctionsEnabled = false
  const allowsDevTools = () => !isPackaged || devFunctionsEnabled

  function prepare(window: ShellWindow) {
    current = window
    window.on('loaded', () => tell(window, 'main-process-message', new Date().toLocaleString()))
    window.on('focus', () => (isFocused = true))
    window.on('blur', () => (isFocused = false))
    window.on('key', key =>
      pressKey(window, key).catch(cause => console.warn(`[Shell] ${key} did nothing:`, cause)),
    )
    window.on('closed', () => {
      current = undefined
      saveBounds(window)
    })
  }

  /** Keys reach the window only while it has the focus. */
  async function pressKey(window: ShellWindow, key: WindowKey) {
    if (!isPackaged) {
      if (key === 'F6') tell(window, 'toggle_debug', {})
      return
    }
    if (!devFunctionsEnabled) return
    if (key === 'F6') tell(window, 'toggle_debug', {})
    else if (key === 'F5') await window.openDevTools()
    else await window.reload()
  }

  function saveBounds(window: ShellWindow) {
    try {
      settings.mergeAppSettings({ windowBounds: window.bounds() })
    } catch (cause) {
      console.warn('[WindowBounds] Failed to save window bounds:', cause)
    }
  }

  return {
    current: () => current,
    isFocused: () => isFocused,
    allowsDevTools,
    enableDevFunctions() {
      devFunctionsEnabled = true
    },

    /** Resolves once the page has loaded. */
    async open(shell: Shell) {
      const saved = settings.readKnownAppSettings().windowBounds
      const bounds = restoreBounds(saved)
      const window = await shell.open({ prepare })
      if (!saved && hasScreen) await fitScreen(window)

      const displays = await shell.displays()
      // The display on which it stood is gone.
      if (bounds.x !== undefined && !isOnDisplay(bounds, displays)) {
        await window.setBounds({ ...bounds, x: displays[0]?.x, y: displays[0]?.y })
      }
      if (bounds.isMaximized) await window.setState('maximized')
      if (isDevServer) await window.openDevTools().catch(cause => console.warn('[Shell]', cause.message))
      await window.focus()
      setTimeout(() => window.focus().catch(() => {}), FOCUS_AGAIN_MS)
    },
  }
}

/** The size of the very first window is more than many screens have, and not every desktop makes it smaller. */
async function fitScreen(window: ShellWindow) {
  const { width, height } = window.bounds()
  const [x, y, widest, highest] = (await window.evaluate(
    'return [screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]',
  )) as [number, number, number, number]
  if (width <= widest && height <= highest) return
  const size = { width: Math.min(width, widest), height: Math.min(height, highest) }
  await window.setBounds({ x, y, ...size, isMaximized: false })
}
