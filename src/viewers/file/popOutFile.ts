import type { ServerRecord } from '@/core/protocol/servers'
import { plainCopy } from '@/core/values/exactNumbers'

interface PoppedFile {
  agent: string
  server: string
  filePath: string
  serverData?: ServerRecord
}

/** Shows a file in a window of its own, which signs in by itself. Only the desktop has such windows. */
export function popOutFile({ agent, server, filePath, serverData = {} }: PoppedFile) {
  const plain = plainCopy(serverData)
  return globalThis.desktopAPI?.openFileViewer({ agent, server, filePath, serverData: plain })
}
