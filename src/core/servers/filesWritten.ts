import { onScopeDispose } from 'vue'
import type { ServerId } from '../protocol/servers'
import { holdIn } from '../values/holdIn'
import { keyOfServer } from './keyOfServer'
import { isWithin, movedPath, separatorOf } from './serverFiles'

export interface FilePlace {
  agent: string
  server: ServerId
  filepath: string
}

interface WrittenFile extends FilePlace {
  /** It, or the folder at the path, lay there before. */
  movedFrom?: string
}

/** What this window is writing. */
const writes = new Map<Promise<unknown>, FilePlace>()

/**
 * Until `write` has ended, its file must keep its path: what arrives late would lie at the old one. A move that was under
 * way before changes the path in `place`.
 */
export const holdFile = <Result>(place: FilePlace, write: Promise<Result>) => holdIn(writes, write, place)

const heldOn = (agent: string, server: ServerId) =>
  [...writes.values()].filter(place => place.agent === agent && place.server === server)

/** Whether a file at a path, or below it, is held. */
export const isFileHeld = (agent: string, server: ServerId, path: string) =>
  heldOn(agent, server).some(({ filepath }) => isWithin(filepath, path, separatorOf(agent)))

/** What this window is having moved, by server. */
const moves = new Map<string, Promise<unknown>>()

/** Until `move` has ended, whoever writes waits: the agent may have moved the file already, which would lie at both paths. */
export function holdWrites<Result>(agent: string, server: ServerId, move: Promise<Result>): Promise<Result> {
  const key = keyOfServer(agent, server)
  moves.set(key, Promise.allSettled([moves.get(key), move]))
  return move
}

export const untilMoved = async (agent: string, server: ServerId) => moves.get(keyOfServer(agent, server))

/** What is held and waits for a move is written where that has brought it. */
export function moveHeld(agent: string, server: ServerId, from: string, to: string) {
  for (const place of heldOn(agent, server))
    place.filepath = movedPath(place.filepath, from, to, separatorOf(agent))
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
