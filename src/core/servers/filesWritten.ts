import { onScopeDispose } from 'vue'
import type { ServerId } from '../protocol/servers'

interface ServerFile {
  agent: string
  server: ServerId
  filepath: string
}

let shared: BroadcastChannel | undefined
const channel = () => (shared ??= new BroadcastChannel('files-written'))

/** Tells the manager's other windows that a file of a server has other contents now. */
export const tellFileWritten = ({ agent, server, filepath }: ServerFile) =>
  channel().postMessage({ agent, server, filepath } satisfies ServerFile)

/** Calls `hear` whenever another window has written the file. */
export function onFileWritten({ agent, server, filepath }: ServerFile, hear: () => unknown) {
  const take = ({ data }: MessageEvent<ServerFile>) => {
    if (data.agent === agent && data.server === server && data.filepath === filepath) hear()
  }
  channel().addEventListener('message', take)
  onScopeDispose(() => channel().removeEventListener('message', take))
}
