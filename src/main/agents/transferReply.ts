import type { SaveFileReply } from '@/bridge/channels'

/** Why a file didn't come, for the page. */
export function toReply(cause: unknown): Exclude<SaveFileReply, { success: true }> {
  const { name, message } = cause as Error
  return name === 'AbortError' ? { success: false, canceled: true } : { success: false, error: message }
}
