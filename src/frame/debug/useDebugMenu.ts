/*
 * Keeps whether the explorer is open and what it lists. The host's request toggles `isShown`;
 * `loadActions` is left to the caller and fills `actions` for the agent that is current when the
 * reply comes.
 */
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { notify } from '@/core/notifications/notificationService'
import type { ActionDescription } from '@/core/protocol/agentUpkeep'

/** The explorer of an agent's actions, which the host opens on a key. */
export function useDebugMenu(agent: Ref<string | undefined>, isReady: Ref<boolean>) {
  const isShown = ref(false)
  const actions = shallowRef<Record<string, ActionDescription>>()

  // In a plain browser there is no `desktopAPI`, hence nothing to stop later.
  const stopListening = globalThis.desktopAPI?.onDebugConsoleRequest(() => {
    // A request while not ready closes the menu.
    isShown.value = isReady.value && !isShown.value
  })
  onScopeDispose(() => stopListening?.())

  async function loadActions() {
    const asked = agent.value
    if (!asked || !isReady.value) return
    const reply = await askAgent(asked, 'list_actions', {})
    // The operator may have changed agents meanwhile; this reply would list the wrong one's
    // actions.
    if (asked !== agent.value) return
    if (reply.status === 'ok') actions.value = reply.parameters?.actions ?? actions.value
    else {
      isShown.value = false // opening it again asks again
      notify({
        type: 'error',
        title: 'Failed to load the actions of the agent',
        text: reasonOf(reply),
      })
    }
  }
  // Synchronous, so that nobody reads the former agent's actions after the switch.
  watch(agent, () => (actions.value = undefined), { flush: 'sync' })

  return { isShown, actions, loadActions }
}
