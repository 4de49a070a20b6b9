import { createAuthClient } from './authClient'
import { startOAuthFlow, type AuthSession, type SignInContext } from './startAuth'
import { postForm } from './tokenRequests'

/** Signing in to the maker's account service: OAuth 2 with PKCE through the operator's browser. */
export function createSignIn(context: SignInContext) {
  const { config, tokens, log, sendTokensChanged } = context
  const authSessions = new Map<string, AuthSession>()
  const client = createAuthClient(context)

  async function revokeTokens() {
    const stored = await tokens.getTokens()
    if (!stored) {
      log('revoke skipped', 'No tokens stored')
      return
    }
    const form = { token: stored.refreshToken, token_type_hint: 'refresh_token' }
    await postForm(config, 'revoke', form, log, 'revoke')
  }

  return {
    isEnabled: () => config.enabled,
    hasTokens: async () => (await tokens.getTokens()) !== null,
    start: () => startOAuthFlow(context, authSessions),
    getUserInfo: client.getUserInfo,

    /** Rejects when the service could not be told; the operator is signed out here all the same. */
    async signOut() {
      try {
        await revokeTokens()
      } finally {
        await tokens.clearTokens() // also those that can't be decrypted now
        log('tokens cleared')
        sendTokensChanged({ hasTokens: false })
      }
    },
  }
}
