import { writeFile } from 'node:fs/promises'
import type { FileData, SaveFileReply } from '@/bridge/channels'
import type { ShellWindow } from './shell/shell'

/** Lets the operator choose where the data goes. */
export async function saveFile(
  window: Pick<ShellWindow, 'showSaveDialog'>,
  data: FileData,
  suggestedPath: string,
): Promise<SaveFileReply> {
  try {
    const path = await window.showSaveDialog(suggestedPath)
    if (!path) return { success: false, canceled: true }
    await writeFile(path, Array.isArray(data) ? Uint8Array.from(data) : data)
    return { success: true }
  } catch (cause) {
    return { success: false, error: (cause as Error).message }
  }
}
