import type { FileViewerPayload } from '@/bridge/channels'
import { tell } from './channels'
import type { Shell } from './shell/shell'

/** Opens a further window that shows one file. The page learns from the message what it is there for. */
export async function openFileViewer(shell: Shell, payload: FileViewerPayload) {
  const window = await shell.open({
    bounds: { width: 1200, height: 800, isMaximized: true },
    minimumSize: { width: 600, height: 400 },
    prepare: window =>
      window.on('loaded', () => {
        tell(window, 'file-viewer-init', payload)
        window.evaluate(`document.title = 'File Viewer'`).catch(() => {}) // closed meanwhile
      }),
  })
  await window.focus()
}
