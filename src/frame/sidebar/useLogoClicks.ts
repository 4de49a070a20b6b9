/*
 * Counts presses on the logo, with a pause of a second setting the count back to zero. Each press
 * restarts that pause, so the run as a whole may take longer.
 */
import { onScopeDispose, ref } from 'vue'
import { notify } from '@/core/notifications/notificationService'
import { useManagerStore } from '@/core/stores/manager'

const QUICK_MS = 1_000
const TO_DEVELOPER_MODE = 5
const TO_MELTDOWN = 100

/** Five quick presses on the logo open developer mode. */
export function useLogoClicks() {
  const manager = useManagerStore()
  const devModeModal = ref(false)
  let clicks = 0
  let rest: ReturnType<typeof setTimeout> | undefined

  function countLogoClick() {
    clearTimeout(rest)
    rest = setTimeout(() => (clicks = 0), QUICK_MS)
    clicks++
    // Compared for equality, so a longer run doesn't open the dialog again at the sixth press.
    if (clicks === TO_DEVELOPER_MODE && !manager.debugModesStatus) {
      devModeModal.value = true
      manager.setDebugModeStatus(true)
      globalThis.desktopAPI?.enableDevFunctions()
    }
    if (clicks === TO_MELTDOWN) notify({ type: 'success', title: 'Nuclear meltdown prevented. Good job.' })
  }
  onScopeDispose(() => clearTimeout(rest))

  return { devModeModal, countLogoClick }
}
