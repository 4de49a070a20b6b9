import { watch } from 'vue'
import { notify } from '@/core/notifications/notificationService'
import { reloadPage } from '@/bridge/reloadPage'
import { useSettingsStore } from '@/core/stores/settings'

const RELOAD_AFTER_MS = 1_500

const outcomes = {
  changed: { title: 'Settings Saved', text: 'Console setting changed. Reloading application...' },
  reset: { title: 'Settings Reset', text: 'Console setting was reset. Reloading application...' },
}

/**
 * Agents are asked for their console output when they sign in, so the page starts anew once another value of that
 * setting is stored than it started with. `isDue` says whether the next save leads to it, and tells its outcome.
 */
export function useConsoleRestart() {
  const settings = useSettingsStore()
  let isReset = false

  const isDue = () => isReset || settings.settings.advanced.enableStdout !== settings.enableStdoutAtStart

  watch(
    () => settings.lastSaveTime,
    () => {
      if (!isDue()) return
      notify({ type: 'success', ...(isReset ? outcomes.reset : outcomes.changed) })
      isReset = false
      setTimeout(reloadPage, RELOAD_AFTER_MS) // also when the operator has moved on meanwhile
    },
  )

  return {
    isDue,
    /** Takes an unsaved change back to the default. */
    reset() {
      if (!isDue()) return
      settings.updateSetting('advanced.enableStdout', false)
      isReset = true
    },
  }
}
