import { access, constants, mkdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { StartFailure } from '../shell/startFailure'
import { clearHalfWritten } from './files'

/** The folder of settings, saved agents and browser profile. */
export function findDataFolder({ VELMORA_USER_DATA, APPDATA, XDG_CONFIG_HOME }: NodeJS.ProcessEnv): string {
  if (VELMORA_USER_DATA) return VELMORA_USER_DATA
  if (process.platform === 'win32')
    return join(APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Velmora Manager')
  if (process.platform === 'darwin')
    return join(homedir(), 'Library', 'Application Support', 'Velmora Manager')
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'velmora-manager')
}

export async function openDataFolder(path: string) {
  try {
    await mkdir(path, { recursive: true, mode: 0o700 })
    await access(path, constants.W_OK)
  } catch (cause) {
    throw new StartFailure(
      `The manager can't write into its data folder: ${(cause as Error).message}. VELMORA_USER_DATA can name another one.`,
    )
  }
  await clearHalfWritten(path)
}
