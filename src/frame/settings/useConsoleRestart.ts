import { shallowRef, watch } from 'vue'
import { notify } from '@/core/notifications/notificationService'
import { reloadPage } from '@/bridge/reloadPage'
import { useSettingsStore } from '@/core/stores/settings'

const RELOAD_AFTER_MS = 1_500

const outcomes = {
  changed: { title: 'Settings Saved', text: 'Console setting changed. Reloading application...' },
  reset: { title: 'Settings Reset', text: 'Console setting was reset. Reloading application...' },
}

/**
 * Agents are asked for their console output when they sign in, so the page starts anew once a change of that setting
 * is stored, whoever stored it. `isDue` says whether the next save leads to it, and tells its outcome.
 */
export function useConsoleRestart() {
  const settings = useSettingsStore()
  const due = shallowRef<keyof typeof outcomes>()

  const enableStdout = () => settings.settings.advanced.enableStdout
  watch(enableStdout, () => (due.value = 'changed'), { flush: 'sync' })

  watch(
    () => settings.lastSaveTime,
    () => {
      if (!due.value) return
      notify({ type: 'success', ...outcomes[due.value] })
      due.value = undefined
      setTimeout(reloadPage, RELOAD_AFTER_MS) // also when the operator has moved on meanwhile
    },
  )

  return {
    isDue: () => due.value !== undefined,
    /** Takes an unsaved change back to the default. */
    reset() {
      if (!due.value) return
      settings.updateSetting('advanced.enableStdout', false)
      due.value = 'reset'
    },
  }
}
