/*
 * Follows a browser sign-in that the host carries out and keeps its outcome in one reactive state
 * for the page. Starting the flow only sets it going: its progress and end come through two host
 * subscriptions, set up when the tab is first activated. A message about tokens ends the flow and
 * reads the account anew. Each activation also asks the host whether tokens exist, so the state is
 * right even without a message.
 */
import { onActivated, onScopeDispose, reactive, toRefs } from 'vue'
import type { AccountUserInfo, OAuthFlowStatus } from '@/bridge/channels'
import { useI18n } from '@/core/texts/texts'
import { useLatest } from '@/core/asking/useLatest'

const messageOf = (cause: unknown, otherwise: string) =>
  (cause instanceof Error && cause.message) || otherwise

/**
 * Signs in to the maker's account service, which the host does with the operator's browser. The outcome arrives as a
 * message; tokens never reach the page.
 */
export function useTorvexLogin() {
  const { t } = useI18n()
  const state = reactive({
    oauthHasTokens: false,
    oauthUserInfo: null as AccountUserInfo | null,
    oauthLoading: false,
    oauthError: null as string | null,
    /** "complete_browser" stands for a text of the catalogue. */
    oauthStatusMessage: null as string | null,
  })
  // Shared by the check on activation and by showAccount, so that an older question can't
  // overwrite the answer to a newer one.
  const ask = useLatest()
  let subscriptions: (() => void)[] = []

  async function showAccount(hasTokens: boolean) {
    const isLatest = ask()
    const account = hasTokens ? await desktopAPI!.getOAuthUserInfo().catch(() => null) : null
    if (isLatest()) Object.assign(state, { oauthHasTokens: hasTokens, oauthUserInfo: account })
  }

  function endFlow(error: string | null) {
    Object.assign(state, { oauthLoading: false, oauthError: error, oauthStatusMessage: null })
  }

  function takeProgress({ status, message }: OAuthFlowStatus) {
    if (status === 'success') endFlow(null)
    else if (status === 'error') endFlow(message || t('settings.torvex_login.error_title'))
    else Object.assign(state, { oauthError: null, oauthStatusMessage: message || 'complete_browser' })
  }

  // Each time the tab is opened; what is heard meanwhile counts also while another tab is.
  onActivated(async () => {
    const host = desktopAPI!
    // Activation happens many times in one scope; without this check each would add another pair
    // of listeners.
    if (!subscriptions.length)
      subscriptions = [
        host.onOAuthTokensChanged(({ hasTokens }) => {
          endFlow(null)
          void showAccount(hasTokens)
        }),
        host.onOAuthFlowStatus(takeProgress),
      ]
    // A token message that arrives during this wait asks anew through showAccount, and the older
    // answer is then dropped.
    const isLatest = ask()
    const hasTokens = await host.oauthHasTokens().catch(() => false)
    if (isLatest()) await showAccount(hasTokens)
  })
  onScopeDispose(() => subscriptions.forEach(cancel => cancel()))

  async function handleSignInWithTorvex() {
    Object.assign(state, { oauthLoading: true, oauthError: null, oauthStatusMessage: null })
    try {
      // Success leaves oauthLoading true: only a message from the host, or a failure to start,
      // ends the flow.
      await desktopAPI!.startOAuthFlow()
    } catch (cause) {
      endFlow(messageOf(cause, t('settings.torvex_login.sign_in_failed')))
    }
  }

  async function handleOAuthLogout() {
    try {
      await desktopAPI!.oauthLogout()
      await showAccount(false)
    } catch (cause) {
      state.oauthError = messageOf(cause, t('settings.torvex_login.sign_out_failed'))
    }
  }

  return { ...toRefs(state), handleSignInWithTorvex, handleOAuthLogout }
}
