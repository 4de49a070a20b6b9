import type { ServerRecord } from '@/core/protocol/servers'

/** What decides who shows a file. */
export interface ViewedFile {
  /** With "/" between the names on every host. */
  path: string
  name: string
  /** In capitals. */
  extension: string
  /** It belongs to a DayZ server. */
  isDayz: boolean
  /** As the agent holds it. */
  contents: string
}

/** What `FileView` gives to the viewer of a file. */
export interface FileViewerProps {
  /** The agent's label. */
  agent: string
  server: string
  serverData?: ServerRecord
  filePath: string
  fileName: string
  /** The text as it is edited now, wherever that was; `PLACEHOLDER` for a file that is no text. */
  contents: string
  /** The file as it was read last, in Base64. */
  rawContents: string
  /** A save is under way. */
  progressing: boolean
  /** Part of the file is no text, so it can't be written back. */
  readOnly: boolean
}

/**
 * What a viewer tells `FileView`. It writes nothing itself: it sends the whole new text with every change, and the
 * operator saves.
 */
export interface FileViewerEvents {
  'update-contents': [text: string]
  /** Whether there is something to save at all. To be sent once it is known. */
  'save-allowed': [isAllowed: boolean]
  /** With true, the viewer exposes `formatCode`. */
  'format-allowed': [isAllowed: boolean]
  /** Reads the file again, quietly and unless it holds unsaved edits. */
  'request-poll': []
}

export interface FileViewerExposed {
  formatCode?(): void
}

export const PLACEHOLDER = '[Binary file - use specialized viewer]'
