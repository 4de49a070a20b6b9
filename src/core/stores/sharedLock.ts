import { watch } from 'vue'
import type { usePinAuthStore } from './pinAuth'

type Message = 'is it locked?' | 'locked' | 'unlocked' | 'in use'

const ANSWER_MS = 300

/**
 * Locks and unlocks all windows of the manager together, and counts what is done in any of them as use of it. A window
 * that was opened beside an unlocked one (`follows`) begins unlocked.
 */
export async function shareLock(pinAuth: ReturnType<typeof usePinAuthStore>, follows: boolean) {
  const channel = new BroadcastChannel('manager-lock')
  const tell = (message: Message) => channel.postMessage(message)
  const state = () => (pinAuth.showPinPrompt ? 'locked' : 'unlocked')
  let isHearing = false

  function hear({ data }: MessageEvent<Message>) {
    if (data === 'is it locked?') {
      pinAuth.updateActivity() // locks first if the computer has slept through the set time
      return tell(state())
    }
    isHearing = true // what is heard is not told again
    if (data === 'in use') pinAuth.updateActivity()
    else if (data !== state()) {
      if (data === 'unlocked') pinAuth.unlock()
      else {
        pinAuth.lockApplication('inactivity')
        pinAuth.requestPinPrompt('inactivity')
      }
    }
    isHearing = false
  }

  if (follows && pinAuth.isPinRequired) {
    const answered = new Promise<Message | undefined>(done => {
      channel.onmessage = ({ data }) => ['locked', 'unlocked'].includes(data) && done(data)
      setTimeout(done, ANSWER_MS)
    })
    tell('is it locked?')
    if ((await answered) === 'unlocked') pinAuth.unlock()
  }
  pinAuth.initialize()

  channel.onmessage = hear
  const watchAndTell = (source: () => unknown, message: () => Message) =>
    watch(source, () => isHearing || tell(message()), { flush: 'sync' })
  watchAndTell(() => pinAuth.showPinPrompt, state)
  watchAndTell(
    () => pinAuth.lastActivityTime,
    () => 'in use',
  )
  if (!follows && pinAuth.showPinPrompt) tell('locked')
}
