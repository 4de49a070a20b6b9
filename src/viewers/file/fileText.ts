import { fromBase64 } from '@/core/values/base64'

export interface FileText {
  text: string
  /** Written back, the text gives the same bytes. Not so for pictures, archives and other encodings. */
  isExact: boolean
}

/** Reads a file that came in Base64. A byte-order mark stays part of the text. */
export function readFileText(base64: string): FileText {
  const bytes = fromBase64(base64)
  try {
    return { text: new TextDecoder('utf-8', { ignoreBOM: true, fatal: true }).decode(bytes), isExact: true }
  } catch {
    return { text: new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes), isExact: false }
  }
}

/** With the line ends of the agent's host, whatever they were. */
export const withLineEnds = (text: string, isWindows: boolean) =>
  text.replace(/\r\n?|\n/g, isWindows ? '\r\n' : '\n')
