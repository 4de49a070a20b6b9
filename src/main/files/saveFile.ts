import { pipeline } from 'node:stream/promises'
import type { FileData, SaveFileReply } from '@/bridge/channels'
import type { ShellWindow } from '../shell/shell'

/** Puts the data where the operator chooses; `hold` gets what the manager must not break off by ending. */
export async function saveFile(
  window: Pick<ShellWindow, 'saveFile'>,
  data: FileData,
  suggestedPath: string,
  hold: (saved: Promise<unknown>) => Promise<unknown>,
): Promise<SaveFileReply> {
  try {
    const file = await window.saveFile(suggestedPath)
    if (!file) return { success: false, canceled: true }
    const content = Array.isArray(data) ? Uint8Array.from(data) : data
    await hold(file.fill(target => pipeline([content], target)))
    return { success: true }
  } catch (cause) {
    return { success: false, error: (cause as Error).message }
  }
}
