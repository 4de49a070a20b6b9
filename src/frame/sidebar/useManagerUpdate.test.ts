/*
 * Plays the host's part in an update of the manager and checks what useManagerUpdate makes of its
 * messages. One test goes through the whole life of it in order, so each step builds on the state
 * left by those before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, nextTick } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import type { UpdateEvent } from '@/bridge/channels'
import { notificationService } from '@/core/notifications/notificationService'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useManagerUpdate } from './useManagerUpdate'

/**
 * Stopping it ends the watcher, whose cleanup also clears the hourly timer.
 */
const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.unstubAllGlobals()
})

it('follows the host from the announcement to the restart, once the flags are known, and ends with an error', async () => {
  // Replaced once the composable subscribes; until then messages go nowhere.
  let tell: (message: UpdateEvent) => void = () => {}
  const host = {
    onUpdateEvent: vi.fn(listener => {
      tell = message => listener({}, message)
      return () => {}
    }),
    checkForUpdate: vi.fn(),
    downloadUpdate: vi.fn(),
    findLosses: async () => ({ edits: false, work: false }),
    installUpdate: vi.fn(),
  }
  vi.stubGlobal('desktopAPI', host)
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  setActivePinia(createPinia())
  const { update, isShown, download, install } = scope.run(useManagerUpdate)!
  // The flags aren't loaded yet, so neither the listener nor a check may have started.
  expect(host.checkForUpdate).not.toHaveBeenCalled()

  useFeatureFlagsStore().initialize()
  // The watcher reacts to the loaded flags only with the next flush.
  await nextTick()
  expect(host.checkForUpdate).toHaveBeenCalledOnce()

  tell({ event: 'available', update: { version: '2.0.0' } })
  expect([isShown.value, update.version]).toEqual([true, '2.0.0'])
  await install()
  expect(host.installUpdate).not.toHaveBeenCalled()
  download()
  // Ignored, since the first download is still running.
  download()
  expect(host.downloadUpdate).toHaveBeenCalledOnce()
  tell({ event: 'progress', progress: { percent: 42.5 } })
  expect([update.isDownloading, update.progress]).toEqual([true, 42.5])
  tell({ event: 'downloaded', update: { version: '2.0.0' } })

  // A newer version makes the finished download of 2.0.0 worthless, so install must wait for
  // 2.1.0.
  tell({ event: 'available', update: { version: '2.1.0' } })
  await install()
  expect(host.installUpdate).not.toHaveBeenCalled() // it would be the one before
  download()
  tell({ event: 'downloaded', update: { version: '2.1.0' } })
  await install()
  expect(host.installUpdate).toHaveBeenCalledOnce()

  tell({ event: 'error', error: { message: 'x' } })
  // After an error further messages are ignored, so this one doesn't bring the announcement back.
  tell({ event: 'available', update: { version: '2.2.0' } })
  expect(isShown.value).toBe(false)
  expect(notificationService.state.notifications.at(-1)?.title).toBe('Update failed')
})
