import { createPinia, setActivePinia } from 'pinia'
import { effectScope, ref } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { wsBus } from '@/core/connections/wsBus'
import { useManagerStore } from '@/core/stores/manager'
import { useDownloadMessages } from './useDownloadMessages'

const scope = effectScope()
const allDone = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  scope.run(() => useDownloadMessages(ref('fra'), { titleStarted: () => {}, allDone }))
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

const tell = (state: string, id = 7) =>
  wsBus.emit('data', {
    agent: 'fra',
    data: { action: 'download_status', type: 'mod_steam', id, parameters: { state } },
  })

it('takes a finished download away after 5 s, but not one that has begun again meanwhile', () => {
  const manager = useManagerStore()
  tell('started')
  tell('completed')
  tell('completed', 8) // never heard of
  expect([...manager.activeDownloads.keys()]).toEqual(['mod_steam-7'])

  vi.advanceTimersByTime(4_000)
  tell('started')
  vi.advanceTimersByTime(4_000)
  expect(manager.getDownload('mod_steam-7')).toMatchObject({ state: 'downloading' })
  expect(allDone).not.toHaveBeenCalled()

  tell('completed')
  vi.advanceTimersByTime(5_000)
  expect(manager.activeDownloads.size).toBe(0)
  expect(allDone).toHaveBeenCalledOnce()
})
