import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from 'vitest'
import { noKeyring } from '../../simulator/userData'
import { startManager, type Manager, type ManagerOptions } from '../../src/main/start'
import { isHeadless } from './headless'

const nowhere = 'http://127.0.0.1:9' // refuses at once, so nothing waits for the outside

const startNowhere = (options: Partial<ManagerOptions> & { userDataDir: string }) =>
  startManager({
    pageDir: 'build/page',
    headless: isHeadless,
    secrets: noKeyring,
    openOutside: async () => {},
    addresses: {
      originOf: () => nowhere,
      countryEcho: nowhere,
      ipData: nowhere,
      account: { enabled: false, authorizeBase: nowhere, apiBase: nowhere, clientId: '' },
    },
    ...options,
  })

const createFolder = () => mkdtemp(join(tmpdir(), 'velmora-host-'))
const removeFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5 })

/** Tests of the host itself, which ask it through its page. */
export const test = base
  /** One manager for all tests of a file that leave it as they find it. */
  .extend('manager', { scope: 'file' }, async ({}, { onCleanup }) => {
    const userDataDir = await createFolder()
    const manager = await startNowhere({ userDataDir })
    onCleanup(async () => {
      await manager.stop()
      await removeFolder(userDataDir)
    })
    return manager
  })
  .extend('userDataDir', async ({}, { onCleanup }) => {
    const path = await createFolder()
    onCleanup(() => removeFolder(path))
    return path
  })
  /** Starts managers of the test's own. */
  .extend('start', async ({ userDataDir }, { onCleanup }) => {
    const managers: Manager[] = []
    onCleanup(async () => void (await Promise.all(managers.map(manager => manager.stop()))))
    return async (options: Partial<ManagerOptions> = {}) => {
      const manager = await startNowhere({ userDataDir, ...options })
      managers.push(manager)
      return manager
    }
  })
