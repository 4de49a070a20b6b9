import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from 'vitest'
import { noKeyring } from '../../simulator/userData'
import { startManager, type Manager, type ManagerOptions } from '../../src/main/start'
import { isHeadless } from './headless'

const nowhere = 'http://127.0.0.1:9' // refuses at once, so nothing waits for the outside

/** Tests of the host itself: they start managers as they need them and ask through their pages. */
export const test = base
  .extend('userDataDir', async ({}, { onCleanup }) => {
    const path = await mkdtemp(join(tmpdir(), 'velmora-host-'))
    onCleanup(() => rm(path, { recursive: true, force: true, maxRetries: 5 }))
    return path
  })
  .extend('start', async ({ userDataDir }, { onCleanup }) => {
    const managers: Manager[] = []
    onCleanup(async () => void (await Promise.all(managers.map(manager => manager.stop()))))

    return async (options: Partial<ManagerOptions> = {}) => {
      const manager = await startManager({
        userDataDir,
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
      managers.push(manager)
      return manager
    }
  })
