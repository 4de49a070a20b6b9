import type { FileData, SaveFileReply } from '@/bridge/channels'
import type { ShellWindow } from '../shell/shell'

/** Lets the operator choose where the data goes; `write` puts it there. */
export async function saveFile(
  window: Pick<ShellWindow, 'showSaveDialog'>,
  data: FileData,
  suggestedPath: string,
  write: (path: string, data: Uint8Array | string) => Promise<void>,
): Promise<SaveFileReply> {
  try {
    const path = await window.showSaveDialog(suggestedPath)
    if (!path) return { success: false, canceled: true }
    await write(path, Array.isArray(data) ? Uint8Array.from(data) : data)
    return { success: true }
  } catch (cause) {
    return { success: false, error: (cause as Error).message }
  }
}
