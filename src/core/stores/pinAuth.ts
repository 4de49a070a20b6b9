import { computed, customRef, ref, watch } from 'vue'
import { defineStore } from 'pinia'
import { translate } from '../texts/texts'
import { MINUTE } from '../values/time'
import { useSettingsStore } from './settings'
import { wholeMinutes } from './settingsDefaults'

type PromptContext = 'startup' | 'inactivity' | 'manual'

const INPUT_PAUSE_MS = 1_000
const MAX_BACKOFF_MS = 60_000
// The key itself, not the press that follows from it: by then the lock has taken the focus from a button.
// And the wheel, not the scrolling: a console scrolls by itself as it grows.
const ACTIVITY_EVENTS = ['mousedown', 'mousemove', 'keydown', 'wheel', 'touchstart']
/** Some parts of the page keep their input to themselves. */
const LISTENING = { capture: true, passive: true }

type Timer = ReturnType<typeof setTimeout>

/** Worked out at every reading, since it depends on the clock. */
const fresh = <T>(read: () => T) => customRef<T>(() => ({ get: read, set() {} }))

/** The lock of the page: who has entered the PIN, how long that holds, and when the next try may be made. */
export const usePinAuthStore = defineStore('pinAuth', () => {
  const settings = useSettingsStore()

  const isAuthenticated = ref(false)
  const lastAuthTime = ref<number | null>(null)
  const lastActivityTime = ref<number | null>(null)
  const showPinPrompt = ref(false)
  const promptContext = ref<PromptContext | null>(null)
  const promptAttempts = ref(0)
  const maxAttempts = ref(5)
  const lastFailedAttempt = ref<number | null>(null)
  const backoffDelay = ref(0)
  const isInBackoff = ref(false)

  let inactivityTimer: Timer | undefined
  let backoffTimer: Timer | undefined
  let inputTimer: Timer | undefined
  let isMonitoring = false

  const security = () => settings.settings.security
  const periodMs = () => security().inactivityTimeout * MINUTE
  const idleMs = () => Date.now() - (lastActivityTime.value ?? lastAuthTime.value ?? 0)

  const isPinRequired = computed(() => settings.isPinSet && security().requirePinOnStartup)
  const isSessionValid = fresh(() => {
    if (!isAuthenticated.value || lastAuthTime.value === null) return false
    return !security().autoLockEnabled || idleMs() < periodMs()
  })
  const shouldPromptPin = fresh(() => isPinRequired.value && !isSessionValid.value)
  const remainingSessionTime = fresh(() => {
    if (!isAuthenticated.value || !security().autoLockEnabled) return null
    return Math.max(0, Math.floor((periodMs() - idleMs()) / MINUTE))
  })
  const remainingBackoffTime = fresh(() => {
    if (!isInBackoff.value || lastFailedAttempt.value === null) return 0
    return Math.max(0, Math.ceil((lastFailedAttempt.value + backoffDelay.value - Date.now()) / 1000))
  })

  function initialize() {
    lastActivityTime.value = Date.now()
    if (isPinRequired.value) {
      startActivityMonitoring()
      // The first navigation may have asked already, and been answered.
      if (shouldPromptPin.value && !showPinPrompt.value) requestPinPrompt('startup')
    } else if (settings.isPinSet) unlock() // auto-lock counts from here on
    console.log('[PinAuth] Initialized with PIN required:', isPinRequired.value)
    console.log('Auto-lock:', security().autoLockEnabled)
  }

  /** Unlocks, or throws with the message that the prompt shows. */
  async function verifyPin(entered: string): Promise<true> {
    if (isInBackoff.value)
      throw new Error(translate('pinPrompt.errors.wait', { seconds: remainingBackoffTime.value }))
    if (!settings.isPinSet) throw new Error(translate('pinPrompt.errors.notSet'))
    if (!settings.validatePin(entered)) throw countFailure(translate('pinPrompt.errors.format'))
    if (!(await settings.matchesPin(entered)))
      throw countFailure(
        translate(
          promptAttempts.value + 1 >= maxAttempts.value
            ? 'pinPrompt.errors.tooMany'
            : 'pinPrompt.errors.incorrect',
        ),
      )

    unlock()
    console.log('[PinAuth] Successfully authenticated')
    return true
  }

  /** After the PIN was entered, here or in another window. */
  function unlock() {
    isAuthenticated.value = true
    lastAuthTime.value = lastActivityTime.value = Date.now()
    promptAttempts.value = 0
    showPinPrompt.value = false
    promptContext.value = null
    clearBackoff()
    startActivityMonitoring()
    startInactivityTimer()
  }

  // Another manager has removed the PIN: nobody could enter it any more.
  watch(
    () => settings.isPinSet,
    isSet => !isSet && showPinPrompt.value && unlock(),
  )

  function countFailure(message: string) {
    promptAttempts.value++
    startBackoff()
    return new Error(message)
  }

  function lockApplication(context: PromptContext = 'manual') {
    isAuthenticated.value = false
    lastAuthTime.value = null
    promptContext.value = context
    stopInactivityTimer()
    console.log('[PinAuth] Application locked:', context)
  }

  function requestPinPrompt(context: PromptContext = 'manual') {
    promptContext.value = context
    showPinPrompt.value = true
    promptAttempts.value = 0
    console.log('[PinAuth] PIN prompt requested:', context)
  }

  function startActivityMonitoring() {
    isMonitoring = true // adding the same listener again changes nothing
    for (const event of ACTIVITY_EVENTS) document.addEventListener(event, hearInput, LISTENING)
    console.log('[PinAuth] Activity monitoring started')
  }

  function stopActivityMonitoring() {
    isMonitoring = false
    clearTimeout(inputTimer)
    for (const event of ACTIVITY_EVENTS) document.removeEventListener(event, hearInput, LISTENING)
  }

  /** A burst of input counts once, when it is over. */
  function hearInput() {
    clearTimeout(inputTimer)
    if (!lockIfOver()) inputTimer = setTimeout(updateActivity, INPUT_PAUSE_MS)
  }

  /** Timers stand still while the computer sleeps; the first input after it must not extend a session that is over. */
  function lockIfOver() {
    const isOver = isAuthenticated.value && settings.isPinSet && !isSessionValid.value
    if (isOver) lockForInactivity()
    return isOver
  }

  function updateActivity() {
    if (lockIfOver()) return
    lastActivityTime.value = Date.now()
    if (isAuthenticated.value) startInactivityTimer()
  }

  function startInactivityTimer() {
    stopInactivityTimer()
    if (!security().autoLockEnabled) {
      console.debug('[PinAuth] Auto-lock is disabled, not starting inactivity timer')
      return
    }
    const locksAt = new Date(Date.now() + periodMs()).toLocaleTimeString()
    console.debug(
      `[PinAuth] Starting inactivity timer for ${security().inactivityTimeout} minutes, locks at ${locksAt}`,
    )
    inactivityTimer = setTimeout(lockForInactivity, periodMs())
  }

  function lockForInactivity() {
    if (!settings.isPinSet) return
    console.warn('[PinAuth] Inactivity timeout reached, locking application')
    lockApplication('inactivity')
    requestPinPrompt('inactivity')
  }

  function stopInactivityTimer() {
    clearTimeout(inactivityTimer)
    inactivityTimer = undefined
  }

  /** Starts the period anew, and hears the input that restarts it from then on. */
  function restartAutoLock() {
    if (!isAuthenticated.value) return
    lastActivityTime.value = Date.now()
    if (!isMonitoring) startActivityMonitoring()
    startInactivityTimer()
  }

  function setInactivityTimeout(minutes: unknown) {
    if (typeof minutes !== 'number' || Number.isNaN(minutes)) return
    settings.updateSetting('security.inactivityTimeout', wholeMinutes(minutes))
    restartAutoLock()
  }

  function setAutoLockEnabled(on: boolean) {
    settings.updateSetting('security.autoLockEnabled', on)
    if (on) restartAutoLock()
    else stopInactivityTimer()
  }

  function setRequirePinOnStartup(on: boolean) {
    settings.updateSetting('security.requirePinOnStartup', on)
    restartAutoLock() // another window may turn auto-lock on, so input is heard in any case
  }

  /** The wait doubles with every failure, up to a minute. */
  function startBackoff() {
    backoffDelay.value = Math.min(1000 * 2 ** (promptAttempts.value - 1), MAX_BACKOFF_MS)
    lastFailedAttempt.value = Date.now()
    isInBackoff.value = true
    clearTimeout(backoffTimer)
    backoffTimer = setTimeout(clearBackoff, backoffDelay.value)
    console.log(
      `[PinAuth] Started backoff for ${backoffDelay.value} ms after attempt ${promptAttempts.value}`,
    )
  }

  function clearBackoff() {
    isInBackoff.value = false
    backoffDelay.value = 0
    lastFailedAttempt.value = null
    clearTimeout(backoffTimer)
    console.log('[PinAuth] Backoff cleared')
  }

  function cleanup() {
    stopActivityMonitoring()
    stopInactivityTimer()
    clearBackoff()
    console.log('[PinAuth] Cleaned up')
  }

  return {
    isAuthenticated,
    lastAuthTime,
    lastActivityTime,
    showPinPrompt,
    promptContext,
    promptAttempts,
    maxAttempts,
    lastFailedAttempt,
    backoffDelay,
    isInBackoff,

    isPinRequired,
    isSessionValid,
    shouldPromptPin,
    remainingSessionTime,
    remainingBackoffTime,
    inactivityTimeout: computed(() => security().inactivityTimeout),
    autoLockEnabled: computed(() => security().autoLockEnabled),
    requirePinOnStartup: computed(() => security().requirePinOnStartup),

    initialize,
    verifyPin,
    unlock,
    lockApplication,
    requestPinPrompt,
    startActivityMonitoring,
    stopActivityMonitoring,
    updateActivity,
    startInactivityTimer,
    stopInactivityTimer,
    setInactivityTimeout,
    setAutoLockEnabled,
    setRequirePinOnStartup,
    startBackoff,
    clearBackoff,
    cleanup,
  }
})
