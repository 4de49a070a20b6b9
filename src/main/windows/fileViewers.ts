import type { FileViewerPayload } from '@/bridge/channels'
import { tell } from '../channels'
import type { Shell, ShellWindow } from '../shell/shell'

/** Further windows that show one file each. */
export function createFileViewers() {
  const viewed = new WeakMap<ShellWindow, FileViewerPayload>()

  return {
    /** The page asks early, since it connects no other agent then. */
    findAgent: (window: ShellWindow) => viewed.get(window)?.agent ?? null,

    async open(shell: Shell, payload: FileViewerPayload) {
      const window = await shell.open({
        bounds: { width: 1200, height: 800, isMaximized: true },
        minimumSize: { width: 600, height: 400 },
        prepare(window) {
          viewed.set(window, payload)
          window.on('loaded', () => {
            tell(window, 'file-viewer-init', payload)
            window.evaluate(`document.title = 'File Viewer'`).catch(() => {}) // closed meanwhile
          })
        },
      })
      await window.focus()
    },
  }
}
