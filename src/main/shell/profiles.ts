import { createHash } from 'node:crypto'
import { createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

interface Profile {
  dir: string
  release(): Promise<void>
}

/** A browser profile serves one running application only: each further one gets a numbered profile. */
export async function claimProfile(folder: string): Promise<Profile> {
  for (let number = 1; ; number++) {
    const dir = number === 1 ? join(folder, 'profile') : join(folder, `profile-${number}`)
    const lock = await tryLock(dir)
    if (lock) return { dir, release: () => new Promise(resolve => lock.close(() => resolve())) }
  }
}

/** Listens under a name made from the folder. The system frees the name however the process ends. */
function tryLock(dir: string): Promise<Server | undefined> {
  const name = `browser-profile-${createHash('sha256').update(dir).digest('hex').slice(0, 32)}`
  const path = {
    linux: `\0${name}`, // not a file
    win32: `\\\\.\\pipe\\${name}`,
  }[process.platform as string]

  return new Promise((resolve, reject) => {
    const server = createServer(socket => socket.destroy())
    server.on('error', (cause: NodeJS.ErrnoException) =>
      cause.code === 'EADDRINUSE' ? resolve(undefined) : reject(cause),
    )
    server.listen(path ?? join(tmpdir(), name), () => resolve(server))
    server.unref()
  })
}
