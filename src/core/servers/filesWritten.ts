import { onScopeDispose } from 'vue'
import type { ServerId } from '../protocol/servers'

interface WrittenFile {
  agent: string
  server: ServerId
  filepath: string
  /** It, or the folder at the path, lay there before. */
  movedFrom?: string
}

let shared: BroadcastChannel | undefined
const channel = () => (shared ??= new BroadcastChannel('files-written'))

/** Tells the manager's other windows that something else lies at a path of a server now. */
export const tellFileWritten = ({ agent, server, filepath, movedFrom }: WrittenFile) =>
  channel().postMessage({ agent, server, filepath, movedFrom } satisfies WrittenFile)

/** Calls `hear` whenever another window has written a file of the server, or has given something another path. */
export function onFileWritten(
  { agent, server }: Pick<WrittenFile, 'agent' | 'server'>,
  hear: (path: string, movedFrom?: string) => unknown,
) {
  const take = ({ data }: MessageEvent<WrittenFile>) => {
    if (data.agent === agent && data.server === server) hear(data.filepath, data.movedFrom)
  }
  channel().addEventListener('message', take)
  onScopeDispose(() => channel().removeEventListener('message', take))
}
