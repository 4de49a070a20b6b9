import { computed, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { isBrowserMode } from '@/bridge/browserMode'
import { settleAgent } from '@/core/connections/release'
import { savedAgentsUnreadable } from '@/core/connections/savedConnections'
import { notify } from '@/core/notifications/notificationService'
import { useI18n } from '@/core/texts/texts'
import { canEncrypt } from '@/core/values/canEncrypt'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { isKnownToEncrypt, testAccess, type AgentAccess, type FailedTest } from './agentAccess'

/** What the forms of a new and of a changed agent share: the way from a press to the saved agent. */
export function useAgentForm() {
  const { t } = useI18n()
  const router = useRouter()
  const { busy, run } = useBusy()
  const isScreenOpen = useLatest()()

  const failure = shallowRef<FailedTest>()

  const fail = (text: string) =>
    notify({ type: 'error', title: t('agents.setup.errors.failed_to_setup'), text, duration: 8_000 })

  /**
   * Saves the agent with its tested address, then returns to the agent list. `save` answers what to tell, or nothing if
   * the operator has thought better of it.
   */
  const submit = (label: string, access: AgentAccess, save: (url: string) => Promise<string | undefined>) =>
    run('processing', async () => {
      if (isBrowserMode() && !canEncrypt()) return fail(t('agents.setup.errors.insecure_page'))
      const test = await testAccess(access, isKnownToEncrypt(access, label))
      if ('text' in test) {
        failure.value = test
        fail(t(test.text))
        return
      }
      try {
        const title = await save(test.url)
        if (!title) return
        settleAgent(label, isScreenOpen())
        notify({ type: 'success', title })
      } catch (cause) {
        console.warn('The agent could not be saved:', cause)
        fail(
          t(
            savedAgentsUnreadable.value
              ? 'agents.saved_unreadable.title'
              : 'agents.setup.errors.generic_error',
          ),
        )
        return
      }
      if (isScreenOpen()) await router.push({ name: 'default' })
    })

  return { failure, isProcessing: computed(() => busy.value !== undefined), fail, submit }
}
