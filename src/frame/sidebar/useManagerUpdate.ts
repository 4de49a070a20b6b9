import { computed, reactive, watch } from 'vue'
import type { UpdateEvent } from '@/bridge/channels'
import { mayEndManager } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'

const CHECK_MS = 60 * 60 * 1_000

/** A new version of the manager itself: announced, downloaded and installed by the host. */
export function useManagerUpdate() {
  const featureFlags = useFeatureFlagsStore()

  const update = reactive({
    error: false,
    available: false,
    version: '',
    show: false,
    isDownloading: false,
    hasDownloaded: false,
    /** All windows are asked whether the manager may end. */
    isAsking: false,
    /** In percent. */
    progress: 0,
  })

  // Before the flags are loaded, they say nothing about what the operator chose.
  const isEnabled = computed(() => featureFlags.isLoaded && featureFlags.isEnabled('desktop_auto_update'))

  /** After an error nothing more is heard until the page starts again. */
  function take(message: UpdateEvent) {
    if (update.error) return
    if (message.event === 'available') {
      const { version } = message.update
      const hasDownloaded = update.hasDownloaded && version === update.version // it may have been the one before
      Object.assign(update, { available: true, version, show: true, hasDownloaded })
    } else if (message.event === 'progress') {
      update.progress = message.progress.percent
    } else if (message.event === 'downloaded') {
      Object.assign(update, {
        isDownloading: false,
        hasDownloaded: message.update.version === update.version,
      })
    } else if (message.event === 'error') {
      Object.assign(update, { show: false, error: true })
      notify({
        type: 'error',
        title: 'Update failed',
        text: 'Sorry, the update failed due to an internal error.',
      })
    }
  }

  watch(
    isEnabled,
    (enabled, _, onCleanup) => {
      const host = globalThis.desktopAPI
      if (!enabled || !host) return
      const stopListening = host.onUpdateEvent((_event, message) => take(message))
      const timer = setInterval(() => host.checkForUpdate(), CHECK_MS)
      host.checkForUpdate()
      onCleanup(() => {
        stopListening()
        clearInterval(timer)
      })
    },
    { immediate: true },
  )

  function download() {
    if (!update.available || update.hasDownloaded || update.isDownloading) return
    Object.assign(update, { isDownloading: true, progress: 0 })
    globalThis.desktopAPI?.downloadUpdate()
  }

  async function install() {
    if (!update.available || !update.hasDownloaded || update.isAsking) return
    update.isAsking = true
    const mayEnd = await mayEndManager().finally(() => (update.isAsking = false))
    if (mayEnd) globalThis.desktopAPI?.installUpdate()
  }

  return { update, isShown: computed(() => isEnabled.value && update.show), download, install }
}
