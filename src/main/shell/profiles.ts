import { createHash } from 'node:crypto'
import { cp, mkdir, rm } from 'node:fs/promises'
import { createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

export interface Profile {
  dir: string
  release(): Promise<void>
}

/**
 * A browser profile serves one running application only. The first one gets the profile in `folder`; each
 * further one gets a numbered profile that begins with a copy of the first one's local storage.
 */
export async function claimProfile(folder: string): Promise<Profile> {
  for (let number = 1; ; number++) {
    const dir = number === 1 ? join(folder, 'profile') : join(folder, `profile-${number}`)
    const lock = await tryLock(dir)
    if (!lock) continue

    if (number > 1) await copyLocalStorage(join(folder, 'profile'), dir)
    return { dir, release: () => new Promise(resolve => lock.close(() => resolve())) }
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

async function copyLocalStorage(from: string, to: string) {
  const storage = join('Default', 'Local Storage')
  await rm(join(to, storage), { recursive: true, force: true })
  await mkdir(join(to, 'Default'), { recursive: true, mode: 0o700 })
  await cp(join(from, storage), join(to, storage), {
    recursive: true,
    filter: source => basename(source) !== 'LOCK',
  }).catch(cause => console.warn('[Shell] The local storage could not be copied:', cause))
}
