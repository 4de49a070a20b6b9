import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { StoredConnection } from '../src/bridge/channels'
import type { Secrets } from '../src/main/shell/shell'

/** A throw-away user-data folder of a manager that was set up before and knows these agents. */
export async function createUserData(agents: StoredConnection[], isSetUp = true) {
  const path = await mkdtemp(join(tmpdir(), 'velmora-manager-'))

  async function reset(agents: StoredConnection[], isSetUp = true) {
    const settings = isSetUp ? { setupCompleted: true, operatingRegion: 'world' } : {}
    await rm(join(path, 'oauth_tokens.json'), { force: true })
    await writeFile(join(path, 'connections.json'), JSON.stringify(agents), { mode: 0o600 })
    await writeFile(join(path, 'app-settings.json'), JSON.stringify(settings))
  }

  await reset(agents, isSetUp)
  return { path, reset, remove: () => rm(path, { recursive: true, force: true, maxRetries: 5 }) }
}

/** Leaves the keyring of whoever runs this alone. */
export const noKeyring: Secrets = {
  isAvailable: async () => false,
  askAgain() {},
  encrypt: () => Promise.reject(new Error('No keyring here')),
  decrypt: () => Promise.reject(new Error('No keyring here')),
}
