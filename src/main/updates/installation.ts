import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { access, mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { removeFolder, replaceFile } from '../files/files'
import { isInUse, markInUse } from '../files/instanceMarks'
import { isNewer } from './feed'
import { unpack } from './unpack'

/** Names the update that starts next; empty for the package that was unpacked by hand. */
const POINTER = 'current'

export type Installation = ReturnType<typeof openInstallation>

/**
 * The packaged manager on disk. Each update is a whole package of its own in the folder `updates` of the first
 * one, and the program there starts the one that the pointer names. So nothing that runs is ever changed.
 */
export function openInstallation(packageDir: string, platform = process.platform) {
  const isUpdate = existsSync(join(packageDir, '..', POINTER))
  const home = isUpdate ? join(packageDir, '..', '..') : packageDir
  const updatesDir = join(home, 'updates')
  const pointer = join(updatesDir, POINTER)
  const program = platform === 'win32' ? 'Velmora Manager.exe' : 'velmora-manager'

  const readPointer = () => readFile(pointer, 'utf8').catch(() => '')

  /** Updates that no manager runs, has just unpacked or would start next. */
  async function removeUnused() {
    const current = await readPointer()
    for (const entry of await readdir(updatesDir, { withFileTypes: true })) {
      const folder = join(updatesDir, entry.name)
      if (!entry.isDirectory() || entry.name === current || (await isInUse(folder))) continue
      await removeFolder(folder).catch(cause => console.warn('[AutoUpdater] An old update stays:', cause))
    }
  }

  return {
    /** Keeps this package from being removed while it runs. */
    async claim() {
      // Where only an administrator may write, nobody else removes anything either.
      if (isUpdate) await markInUse(packageDir).catch(() => {})
    },

    /** Puts a package beside the others and gives its name; it doesn't start yet. */
    async add(version: string, fetchArchive: () => Promise<Buffer>): Promise<string> {
      const name = `${version}-${randomUUID().slice(0, 8)}`
      const folder = join(updatesDir, name)
      await mkdir(folder, { recursive: true })
      try {
        await markInUse(folder)
        await removeUnused()
        await unpack(await fetchArchive(), folder)
        await access(join(folder, program))
        return name
      } catch (cause) {
        await removeFolder(folder).catch(() => {})
        throw cause
      }
    },

    /** Lets the next start open this package, unless another manager has installed a newer one meanwhile. */
    async activate(name: string) {
      const [current] = (await readPointer()).split('-')
      const [version] = name.split('-')
      if (!isNewer(current!, version!)) await replaceFile(pointer, name, 0o644)
    },

    launch() {
      spawn(join(home, program), { detached: true, stdio: 'ignore' })
        .on('error', cause => console.error('[AutoUpdater] The new version does not start:', cause))
        .unref()
    },
  }
}
